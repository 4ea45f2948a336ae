import { type Position, toChineseMap } from '#core/position'

/** Where the device is, on Chinese maps; nothing when its user doesn't tell, or it doesn't know. */
export const findPlace = () =>
  new Promise<Position | undefined>(resolve => {
    if (!navigator.geolocation) return resolve(undefined)
    navigator.geolocation.getCurrentPosition(
      ({ coords }) => resolve(toChineseMap(coords)),
      () => resolve(undefined),
      { timeout: 10_000 },
    )
  })

/** Shows a place in the phone's map app, which finds it by its words: not all of them count like Chinese maps. */
export function openMap({ name, address }: { name: string; address: string }) {
  location.href = `geo:0,0?q=${encodeURIComponent(`${address} ${name}`)}`
}
