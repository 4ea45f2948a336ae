/** What every row with a sheet behind it takes. */
export interface PickProps {
  /** without it, the row is a small button of its own */
  label?: string | undefined
  placeholder?: string | undefined
  /** of the sheet; the label, unless told otherwise */
  title?: string | undefined
  /** Shows a button that takes the choice back. */
  clearable?: boolean | undefined
  /** what is wrong, in words */
  error?: string | undefined
  /** what follows from the choice, in small print below it */
  note?: string | undefined
}
