// A page that was opened to pick something answers the one that opened it.
import type { Address } from '#core/address'
import type { PickUpStore } from '#core/pickUpStore'

interface Picks {
  SELECT_ADDRESS: { addressInfo: Address }
  SELECT_PICK_UP_INFO: { addressInfo: PickUpStore }
}
type Listener = (picked: never) => void
const waiting = new Map<string, Listener>()

/** Hears of one choice; whoever asks next takes his place. */
export const whenPicked = <Name extends keyof Picks>(name: Name, listener: (picked: Picks[Name]) => void) =>
  void waiting.set(name, listener)

export function tellPicked<Name extends keyof Picks>(name: Name, picked: Picks[Name]) {
  const listener = waiting.get(name)
  waiting.delete(name)
  listener?.(picked as never)
}
