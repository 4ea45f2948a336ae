export interface SheetProps {
  title?: string | undefined
  /** Text of the main button; without it there is none. */
  confirm?: string | undefined
  /** Text of a second button, which closes. */
  cancel?: string | undefined
  /** The main button stands in the title line, for a sheet to write in; the close mark then stands before it. */
  confirmOnTop?: boolean | undefined
  /** What the main button started is still running: until it ends nothing closes and nothing starts again. */
  busy?: boolean | undefined
  /** What is written in it, a reactive object: left when the app ends, it is offered at the next opening. */
  form?: object | undefined
  /** Which record is changed in it, as its store has it: its earlier texts are a tap away. */
  record?: object | undefined
  /** A ground of its own: a colour. */
  background?: string | undefined
}
