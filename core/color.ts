// Colours as '#rrggbb', and how they meet the eye.

const channels = (hex: string) => [1, 3, 5].map(i => Number.parseInt(hex.slice(i, i + 2), 16))
const hexOf = (parts: readonly number[]) =>
  `#${parts.map(channel => Math.round(channel).toString(16).padStart(2, '0')).join('')}`

/** How light a colour is to the eye, from 0 to 1. */
export function lightOf(hex: string) {
  const [red = 0, green = 0, blue = 0] = channels(hex).map(channel => (channel / 255) ** 2.2)
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/** How far two colours stand out from each other: from 1, for the same one, to 21. */
export function contrast(one: string, other: string) {
  const [dark = 0, light = 0] = [lightOf(one), lightOf(other)].sort((a, b) => a - b)
  return (light + 0.05) / (dark + 0.05)
}

/** A pastel without the white in it: '#fef3c7' is amber. White, and what is no '#rrggbb', stays as it is. */
export function pure(color: string) {
  const parts = channels(color)
  const [least, most] = [Math.min(...parts), Math.max(...parts)]
  if (!(most > least)) return color
  return hexOf(parts.map(channel => (255 * (channel - least)) / (most - least)))
}

/** The colour with so much of another one in it, from 0 to 1. */
export function mix(color: string, other: string, part: number) {
  const others = channels(other)
  return hexOf(channels(color).map((channel, i) => channel + (others[i]! - channel) * part))
}

/** The colour with as much of `ink` in it as it takes to stand out so far from each of the grounds. */
export function standOut(color: string, ink: string, grounds: readonly string[], least: number) {
  const isEnough = (candidate: string) => grounds.every(ground => contrast(candidate, ground) >= least)
  const steps = Array.from({ length: 21 }, (_, i) => mix(color, ink, i / 20))
  return steps.find(isEnough) ?? ink
}
