/** Whoever complains does so at once, or when he has looked what holds. */
const longest = 10_000
let reason = { text: '', at: 0 }
/** Why what was just tried didn't succeed, where that is no failure: whoever complains tells this instead. */
export const giveReason = (text: string) => {
  reason = { text, at: Date.now() }
}
export const knownReason = () => (Date.now() - reason.at < longest ? reason.text : '')
