import { lightOf } from '#core/color'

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
