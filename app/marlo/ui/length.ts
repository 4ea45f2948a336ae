/** A length as pages give it: a number counts units of the layout, 1/750 of the app's width; a text is a length itself. */
export function lengthOf(value: number | string) {
  const [, units] = /^([\d.]+)(?:rpx)?$/.exec(String(value)) ?? []
  return units ? `calc(${units} * var(--rpx))` : String(value)
}
