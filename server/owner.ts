import type { DateTime, Day } from '#core/date'
import { clockOf, localTime } from '#core/zone'
import type { Db } from './database'

/** Whose records a piece of work is about, in which database, and when: on the clock of the one who asks. */
export interface Owner {
  id: number
  /** Who works in his name, where that is somebody else. */
  guest?: number
  db: Db
  /** Milliseconds since the epoch. */
  at: number
  zone: string
  now: DateTime
  today: Day
  /**
   * The device that asks, in which window of the app and when it is heard, and the version that it shows of the record and
   * of single fields, where it says so.
   */
  device?: {
    id: string
    window: string
    at: number
    seen: number | undefined
    seenFields: URLSearchParams
    /** Up to which count it has heard of the kinds that are parts of that record. */
    seenParts: URLSearchParams
    /** What it writes is as old as this version of the record, which was lost. */
    version?: number
  }
}

/** Owns what belongs to no single user: the users themselves, their sessions, whatever all may see. */
export const houseId = 0
export const houseOf = (user: Owner): Owner => ({ ...user, id: houseId })

const homeZone = 'Asia/Shanghai'

/** The moment at which the clocks of a time zone show this. */
export function instantOf(time: DateTime, zone: string) {
  const utc = Date.parse(`${time}Z`)
  const ahead = (at: number) => Date.parse(`${localTime(at, zone)}Z`) - at
  return utc - ahead(utc - ahead(utc)) // where summer time begins or ends, the first guess may be an hour off
}

function knownZone(zone: unknown) {
  try {
    if (typeof zone === 'string') return clockOf(zone).resolvedOptions().timeZone
  } catch {
    // not a zone
  }
  return homeZone
}

/** Within the last so many milliseconds. What lies ahead was noted before the clock was put back, and is long ago. */
export const isRecent = ({ at }: Owner, then: number, span: number) => at - then < span && then - at < 60_000

export function ownerOf(id: number, db: Db, at: number, timeZone?: unknown): Owner {
  const zone = knownZone(timeZone)
  const now = localTime(at, zone)
  return { id, db, at, zone, now, today: now.slice(0, 10) }
}
