/** One of several things to choose: a plain text, or a value and what stands for it. */
export interface Choice<Value> {
  value: Value
  text: string
  /** an emoji beside the text */
  icon?: string
  /** a line below the text */
  note?: string
  /** a coloured dot beside the text */
  dot?: string
  /** how it looks when chosen: writing and edge in `color`, on `tint`; in a sheet its icon stands on `tint` */
  color?: string
  tint?: string
  /** in parentheses behind the text, unless 0 */
  count?: number
}

export type Options<Value> = readonly (Choice<Value> | (Value & string))[]

export const toChoices = <Value>(options: Options<Value>) =>
  options.map((option): Choice<Value> => (typeof option === 'string' ? { value: option, text: option } : option))
