import { actionSheet } from '@/phone/feedback'
import { openMap } from '@/phone/place'
import { helper } from '.'

/** Opens a place in the phone's map program. Not every phone has one that takes it: its address can be copied, too. */
export async function offerMap(place: { name: string; address: string }) {
  const words = `${place.address} ${place.name}`
  const choice = await actionSheet(['打开地图', '复制地址'], { title: words })
  if (choice === 0) openMap(place)
  if (choice === 1) await helper.copyText(words)
}
