// `npm run shop`: the shop's own side. It works on the data folder, beside the running server: whoever may write there is
// the shop.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import process from 'node:process'
import { Db } from './database'
import { houseId, ownerOf } from './owner'
import { Refusal } from './refusal'
import { usual } from './settings'
import { answerShop } from './shop/words'

// they declare what they keep, and listen to what happens in the shop
import.meta.glob(['./modules/*.ts', '!**/*.test.ts'], { eager: true })

const { DATA_DIR: dataDir = usual.dataDir, RECORD_KEY: recordKey = '' } = process.env

async function run() {
  if (!existsSync(join(dataDir, 'tallora.db')))
    throw new Refusal(`${dataDir} 里还没有数据：请先启动一次服务器，或检查 DATA_DIR。`)
  const db = new Db(dataDir, recordKey)
  const lines = db.transaction(() => answerShop(ownerOf(houseId, db, Date.now()), process.argv.slice(2)))
  await db.saved() // what is said to be done outlives a power cut
  db.close()
  console.log(lines.join('\n'))
}

try {
  await run()
} catch (error) {
  const isOld = error instanceof Error && /no such (table|column)|has no column/.test(error.message)
  if (!isOld && !(error instanceof Refusal)) throw error
  console.error(isOld ? '数据是另一个版本的：请先重新启动服务器。' : error.message)
  process.exitCode = 1
}
