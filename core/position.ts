/** In degrees. */
export interface Position {
  latitude: number
  longitude: number
}

const { abs, asin, cos, PI, sin, sqrt } = Math
const rad = PI / 180

/**
 * Phones tell where they are by WGS-84; Chinese maps show everything some 500 m beside that, by GCJ-02, and so do the
 * positions of shops. Elsewhere both are the same.
 */
export function toChineseMap({ latitude, longitude }: Position): Position {
  if (longitude < 72.004 || longitude > 137.8347 || latitude < 0.8293 || latitude > 55.8271)
    return { latitude, longitude }
  const [x, y] = [longitude - 105, latitude - 35]
  const wave = (at: number, ...heights: [every: number, height: number][]) =>
    heights.reduce((sum, [every, height]) => sum + (height * 2 * sin((at / every) * PI)) / 3, 0)
  const ripples = wave(x, [1 / 6, 20], [1 / 2, 20])
  const north =
    -100 +
    2 * x +
    3 * y +
    0.2 * y * y +
    0.1 * x * y +
    0.2 * sqrt(abs(x)) +
    ripples +
    wave(y, [1, 20], [3, 40], [12, 160], [30, 320])
  const east =
    300 +
    x +
    2 * y +
    0.1 * x * x +
    0.1 * x * y +
    0.1 * sqrt(abs(x)) +
    ripples +
    wave(x, [1, 20], [3, 40], [12, 150], [30, 300])
  // metres on the ellipsoid of these maps
  const [radius, flattening] = [6_378_245, 0.006693421622965943]
  const bend = 1 - flattening * sin(latitude * rad) ** 2
  return {
    latitude: latitude + north / (((radius * (1 - flattening)) / bend ** 1.5) * rad),
    longitude: longitude + east / ((radius / sqrt(bend)) * cos(latitude * rad) * rad),
  }
}

/** In kilometres, as the crow flies. */
export function distance(from: Position, to: Position) {
  const half = (a: number, b: number) => sin(((b - a) * rad) / 2) ** 2
  const bow =
    half(from.latitude, to.latitude) +
    cos(from.latitude * rad) * cos(to.latitude * rad) * half(from.longitude, to.longitude)
  return 2 * 6371 * asin(sqrt(bow))
}
