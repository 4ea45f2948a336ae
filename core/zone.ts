import type { DateTime } from './date'

const clocks = new Map<string, Intl.DateTimeFormat>()

export function clockOf(zone: string) {
  const name = zone.toLowerCase() // "asia/SHANGHAI" is no other zone
  let clock = clocks.get(name)
  if (!clock) {
    if (clocks.size > 500) clocks.clear()
    clock = new Intl.DateTimeFormat('sv-SE', { timeZone: zone, dateStyle: 'short', timeStyle: 'medium' })
    clocks.set(name, clock)
  }
  return clock
}

/** What the clocks of a time zone show. */
export const localTime = (at: number, zone: string): DateTime => clockOf(zone).format(at).replace(' ', 'T')
