// What only whoever runs the server can mend: a sentence for him that says how, and one for those who wait for it.

/** Stops the start. */
export class Trouble extends Error {}

interface Kind {
  /** Codes of SQLite and of the file system. */
  codes: RegExp
  mend(dataDir: string): string
  told: string
  /** From 500 on, devices keep what they wanted to write, and try again. */
  code: number
}
const kinds: Kind[] = [
  {
    codes: /^NO_RECORD_KEY$/,
    mend: () =>
      '密钥和数据库不符，加密的记录无法读写：请恢复原来的 RECORD_KEY 或 records.key；实在找不到，请关掉服务器，运行 npm run new-key。',
    told: '服务器缺少正确的密钥，无法读写加密的记录',
    code: 503,
  },
  {
    codes: /^(SQLITE_FULL|SQLITE_IOERR_SHMSIZE|ENOSPC|EDQUOT)$/,
    mend: dataDir => `${dataDir} 所在的磁盘已满，新内容无法保存：请腾出空间。`,
    told: '服务器的磁盘已满，暂时不能保存，已有的内容仍可查看',
    code: 507,
  },
  {
    codes: /^SQLITE_(BUSY|LOCKED)/,
    mend: dataDir => `数据库 ${dataDir}/tallora.db 被另一个程序锁住：请关掉那个程序。`,
    told: '服务器正在整理数据，请稍后再试',
    code: 503,
  },
  {
    codes: /^SQLITE_(CORRUPT|NOTADB)/,
    mend: dataDir => `数据库 ${dataDir}/tallora.db 已损坏：请关掉服务器，按 README 用副本恢复。`,
    told: '服务器的数据库已损坏，请联系管理员恢复',
    code: 500,
  },
  {
    codes: /^(SQLITE_READONLY_DBMOVED|ENOENT)$/,
    mend: dataDir => `${dataDir} 里的文件不见了，或被换掉了：请关掉服务器，放回文件，再重新启动。`,
    told: '服务器的文件不见了，暂时不能保存，请联系管理员',
    code: 500,
  },
  {
    codes: /^(SQLITE_(READONLY|CANTOPEN|PERM)|EROFS|EACCES|EPERM|ENOTDIR|EEXIST)/,
    mend: dataDir => `数据文件夹 ${dataDir} 无法写入：请检查 DATA_DIR，里面的文件也要属于运行服务器的用户。`,
    told: '服务器的磁盘无法写入，暂时不能保存，请联系管理员',
    code: 500,
  },
  {
    codes: /^(SQLITE_IOERR|EIO)/,
    mend: dataDir => `${dataDir} 所在的磁盘读写出错：请检查磁盘，再重新启动服务器。`,
    told: '服务器的磁盘出错，暂时不能保存，请联系管理员',
    code: 500,
  },
]

export const codeOf = (error: unknown) => (error instanceof Error && 'code' in error ? String(error.code) : '')
export const troubleOf = (error: unknown) => kinds.find(({ codes }) => codes.test(codeOf(error)))

const hour = 3_600_000
const told = new Map<string, number>()
/** Tells whoever runs the server what he can mend: only once an hour, or the log would fill the disk, too. */
export function tellOperator(sentence: string) {
  const now = performance.now()
  for (const [sentence, at] of told) if (now - at > hour) told.delete(sentence)
  if (told.has(sentence)) return
  told.set(sentence, now)
  console.error(sentence)
}

export function report(error: unknown, dataDir: string, ...where: string[]) {
  const trouble = troubleOf(error)
  if (trouble) tellOperator(trouble.mend(dataDir))
  else console.error(...where, error)
  return trouble
}
