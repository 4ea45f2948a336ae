// Members sign in once a day of the shop's, and earn points by it.
import { daysInRow, pointsOn, type SignInRecord, type SignInSummary } from '#core/signIn'
import { text, whole } from '../fields'
import type { Owner } from '../owner'
import { refuse } from '../refusal'
import { valued } from '../valued'
import { points } from './ledgers'

/** A day, and which one in a row it was. */
const signIns = valued('signIn', { date: text(10), day: whole }, { unique: ['date'] })

export function signInSummary(member: Owner): SignInSummary {
  const last = signIns.first(member)
  return {
    continuousDay: daysInRow(last, member.today),
    todaySignIn: signIns.count(member, { date: member.today }) > 0,
    totalDay: signIns.count(member),
  }
}

export function signIn(member: Owner): SignInRecord {
  const { continuousDay, todaySignIn } = signInSummary(member)
  if (todaySignIn) refuse('今天已经签到')
  const day = continuousDay + 1
  const point = pointsOn(day)
  signIns.add(member, { date: member.today, day })
  points.book(member, { amount: point, title: '签到', event: `sign-in ${member.today}` })
  return { day, point, experience: 0 }
}
