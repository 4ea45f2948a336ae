import { lookUp } from '#core/value'

/** Features whose picture doesn't bear their name. */
const pictures = { reading: 'diary', focus: 'stats' }
const drawn = new Set(
  'todo memo countdown goal schedule account period diary habit settings stats feedback about member'.split(' '),
)

/** The picture of a feature; one that has none shows the tasks'. */
export function getFeatureIcon(feature: string) {
  const name = lookUp(pictures, feature) ?? feature
  return `/static/tallo/feature-${drawn.has(name) ? name : 'todo'}.svg`
}
