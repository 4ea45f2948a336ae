// `npm run shop`: the shop's own side. It works on the data folder, beside the running server: whoever may write there is
// the shop.
import process from 'node:process'
import { openBeside } from './folder'
import { houseId, ownerOf } from './owner'
import { Refusal } from './refusal'
import { usual } from './settings'
import { answerShop } from './shop/words'
import { Trouble, troubleOf } from './troubles'

// they declare what they keep, and listen to what happens in the shop
import.meta.glob(['./modules/*.ts', '!**/*.test.ts'], { eager: true })

const { DATA_DIR: dataDir = usual.dataDir, RECORD_KEY: recordKey = '' } = process.env

async function run() {
  const db = openBeside(dataDir, recordKey)
  const lines = db.transaction(() => answerShop(ownerOf(houseId, db, Date.now()), process.argv.slice(2)))
  await db.saved() // what is said to be done outlives a power cut
  db.close()
  console.log(lines.join('\n'))
}

try {
  await run()
} catch (error) {
  const isOld = error instanceof Error && /no such (table|column)|has no column/.test(error.message)
  const isTold = error instanceof Refusal || error instanceof Trouble
  const sentence = isTold ? error.message : troubleOf(error)?.mend(dataDir)
  if (!isOld && !sentence) throw error
  console.error(isOld ? '数据是另一个版本的：请先重新启动服务器。' : sentence)
  process.exitCode = 1
}
