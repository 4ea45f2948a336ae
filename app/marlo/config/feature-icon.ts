import { shallowRef } from 'vue'
import { lookUp, textOf } from '#core/value'
import { userChanged } from '@/marlo/seams'
import { storage } from '@/phone/storage'

/** Features whose picture doesn't bear their name. */
const pictures = { reading: 'diary', focus: 'stats' }
const drawn = new Set(
  'todo memo countdown goal schedule account period diary habit settings stats feedback about member workspace template insights reports family team plugin notification guide trash shop theme lock phone help gift'.split(
    ' ',
  ),
)

/** The packaged picture of this name; one that isn't there shows the tasks'. */
export function pictureOf(name: string) {
  if (/^tab-[a-z]+$/.test(name)) return `/static/tallo/${name}.svg`
  return `/static/tallo/feature-${drawn.has(name) ? name : 'todo'}.svg`
}

/** Features for which the user can choose another picture, and where the device keeps his choice. */
const keys = { todo: 'tallora-icon-todo', schedule: 'tallora-icon-schedule' }
export type IconChoice = keyof typeof keys
const readChoices = () => ({ todo: textOf(storage.get(keys.todo)), schedule: textOf(storage.get(keys.schedule)) })
const choices = shallowRef(readChoices())
userChanged.join(() => {
  choices.value = readChoices()
})

export const chosenIcon = (feature: IconChoice) => choices.value[feature] || feature
export function chooseIcon(feature: IconChoice, name: string) {
  storage.set(keys[feature], name)
  choices.value = readChoices()
}

/** For pictures that were named before the user chose: his own in place of a packaged one. */
export function asChosen(picture: string) {
  const feature = (Object.keys(keys) as IconChoice[]).find(name => picture === pictureOf(name))
  return feature ? getFeatureIcon(feature) : picture
}

/** The picture of a feature, as the user has it. */
export function getFeatureIcon(feature: string) {
  const name = feature in keys ? chosenIcon(feature as IconChoice) : (lookUp(pictures, feature) ?? feature)
  return pictureOf(name)
}
