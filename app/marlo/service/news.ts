// What others write, and the user himself on his other devices, comes by itself. The server tells how often what he sees
// has changed, by kind; the device asks for what is new where a count has moved.
import { ref } from 'vue'
import { type Fields, isRecord } from '#core/value'
import { callsInTurn } from '@/marlo/helper/in-turn'
import { kinds } from '@/marlo/offline/kinds'
import { newsCame, userChanged } from '@/marlo/seams'

/** The server can tell something by itself just now. */
export const isHeard = ref(false)

let heard: Fields | undefined
/** Lists that are to be asked for what is new, and those of which the answer got lost. */
const due = new Set<string>()
userChanged.join(() => {
  heard = undefined
  due.clear()
})

const inTurn = callsInTurn()
async function ask() {
  const names = [...due]
  due.clear()
  const ask = async (name: string) => (await kinds.get(name)?.refresh()) ?? true
  const answers = await Promise.all(names.map(ask))
  for (const [i, isTold] of answers.entries()) if (!isTold) due.add(names[i]!)
}

/** "task" counts the user's own, "task of groups" and "task of all" those of others that he sees. */
export function hearNews(counts: unknown) {
  if (!isRecord(counts)) return
  const before = heard ?? counts
  heard = counts
  const moved = Object.keys({ ...before, ...counts }).filter(name => (before[name] ?? 0) !== (counts[name] ?? 0))
  for (const [name, kind] of kinds) if (moved.includes(name) || kind.isBehind()) due.add(name)
  if (due.size) void inTurn(ask)
  if (moved.length) newsCame.run(new Set(moved.map(name => name.split(' ', 1)[0]!)))
}
