/**
 * Builds the five colour themes for charts, each from a background, a text colour and a palette.
 */
export interface ChartColorSet {
  primary: string
  secondary: string
  accent: string
  background: string
  text: string
  gradient: string[]
  palette: string[]
}

/**
 * The first three palette colours serve twice, as primary, secondary and accent and again as the
 * gradient. The tuple type makes the compiler insist on exactly five.
 */
function colorSet(
  background: string,
  text: string,
  ...palette: [string, string, string, string, string]
): ChartColorSet {
  const [primary, secondary, accent] = palette
  return { primary, secondary, accent, background, text, gradient: [primary, secondary, accent], palette }
}
export const chartThemes = {
  blue: colorSet('#EFF6FF', '#1E40AF', '#1D4ED8', '#3B82F6', '#60A5FA', '#93C5FD', '#DBEAFE'),
  orange: colorSet('#FFF7ED', '#9A3412', '#EA580C', '#F97316', '#FB923C', '#FDBA74', '#FFEDD5'),
  green: colorSet('#F0FDF4', '#166534', '#16A34A', '#22C55E', '#4ADE80', '#86EFAC', '#DCFCE7'),
  purple: colorSet('#F5F3FF', '#5B21B6', '#7C3AED', '#8B5CF6', '#A78BFA', '#C4B5FD', '#EDE9FE'),
  red: colorSet('#FEF2F2', '#991B1B', '#DC2626', '#EF4444', '#F87171', '#FCA5A5', '#FEE2E2'),
}
