/** How light a colour is to the eye, from 0 to 1. */
function lightOf(hex: string) {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map(i => (Number.parseInt(hex.slice(i, i + 2), 16) / 255) ** 2.2)
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/**
 * How words stand out from a ground that a record brings, a colour or a gradient: dark ones on a light ground, white
 * ones on any other, which is dimmed (0 to 1) as far as they need it.
 */
export function inkOn(background: string) {
  const lights = (background.match(/#[\da-f]{6}/gi) ?? []).map(lightOf)
  const isDark = lights.length > 0 && lights.reduce((sum, light) => sum + light) / lights.length > 0.4
  const dim = isDark ? 0 : Math.max(0, 1 - (0.15 / Math.max(0.15, ...lights)) ** (1 / 2.2))
  return { isDark, dim }
}
