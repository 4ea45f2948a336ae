// Gives somebody what he has who has kept his days here for years. The server's own modules write it: they fill what a
// record doesn't say, and check what it does.
import { createServer } from 'vite'

/**
 * 27 characters, repeated to give texts a lifelike length: five times in a memo (135 characters),
 * ten times in a diary entry (270).
 */
const sentence = '给家里打电话，说说最近的事，也问问周末要不要一起吃饭。'
/**
 * Stays between 08 and 19, so the times built from it are valid and a start and its end fall on
 * one day: 11 gives 19, 12 gives 08 again.
 */
const hour = i => String(8 + (i % 12)).padStart(2, '0')

/** Of each kind how many there are after ten years, and what the i-th says: `day` is its own, `ago` another one. */
const records = {
  accountBudget: [
    300,
    ({ i }) => ({
      year: 2026 - Math.floor(i / 36),
      month: 1 + (i % 12),
      categoryName: ['餐饮', '交通', '购物'][i % 3],
      amount: 1000,
    }),
  ],
  semester: [
    20,
    ({ i, left, day, ago }) => ({ name: `学期 ${i}`, startDate: day, endDate: ago(-120), isCurrent: left === 0 }),
  ],
  schedule: [
    25,
    ({ i }) => ({
      courseName: `课程 ${i}`,
      weekDay: 1 + (i % 7),
      startTime: `${hour(i)}:00`,
      endTime: `${hour(i)}:45`,
    }),
  ],
  // the last 25 are still to come
  assignment: [
    400,
    ({ i, left, ago, day, idOf }) => ({
      title: `作业 ${i}`,
      courseId: idOf('schedule'),
      ...(left < 25 ? { dueDate: `${ago(left - 25)}T20:00:00` } : { dueDate: `${day}T20:00:00`, status: 2 }),
    }),
  ],
  exam: [
    200,
    ({ i, left, ago, day }) => ({
      title: `考试 ${i}`,
      courseName: `课程 ${1 + (i % 25)}`,
      ...(left < 25 ? { examDate: ago(left - 25) } : { examDate: day, status: 1 }),
    }),
  ],
  countdown: [60, ({ i, day }) => ({ title: `纪念日 ${i}`, targetDate: day, isRepeat: true })],
  period: [125, ({ i, ago }) => ({ startDate: ago(28 * i + 5), endDate: ago(28 * i), cycle: 28, duration: 5 })],
  goal: [60, ({ i, day }) => ({ title: `目标 ${i}`, targetValue: 100, currentValue: i, startDate: day })],
  plan: [1500, ({ i, day, ago }) => ({ title: `规划 ${i}`, planType: 1 + (i % 3), startDate: day, endDate: ago(-7) })],
  memo: [3000, ({ i }) => ({ title: `备忘 ${i}`, content: sentence.repeat(5), tags: ['生活'] })],
  diary: [
    3000,
    ({ i, ago }) => ({ diaryDate: ago(i), title: `日记 ${i}`, content: sentence.repeat(10), mood: 1 + (i % 5) }),
  ],
  habit: [20, ({ i, ago }) => ({ title: `习惯 ${i}`, category: 'health', frequency: 1, startDate: ago(3650) })],
  habitCheckIn: [
    20_000,
    ({ i, ago, idOf }) => ({ habitId: idOf('habit'), day: ago(Math.floor(i / 20)), mood: 1 + (i % 5) }),
  ],
  workspace: [20, ({ i }) => ({ name: `空间 ${i}`, description: sentence })],
  page: [400, ({ i, idOf }) => ({ workspaceId: idOf('workspace'), title: `页面 ${i}`, sortOrder: i })],
  block: [20_000, ({ i, idOf }) => ({ pageId: idOf('page'), content: `${i} ${sentence}`, sortOrder: i })],
  task: [
    10_000,
    ({ i, ago, day }) => ({
      title: `事项 ${i}：${sentence}`,
      ...(i % 20 ? { status: 2, completeTime: `${day}T20:00:00` } : {}),
      priority: 1 + (i % 4),
      dueDate: `${i % 20 ? day : ago((i % 400) - 200)}T${hour(i)}:30:00`,
      tags: ['生活'],
    }),
  ],
  focus: [
    5000,
    ({ i, day, idOf }) => ({
      taskId: idOf('task'),
      status: 'completed',
      startTime: `${day}T${hour(i)}:00:00`,
      endTime: `${day}T${hour(i)}:25:00`,
      actualDuration: 1500,
    }),
  ],
  account: [
    15_000,
    ({ i, day, categories, familyId }) => {
      // Each twentieth booking is of type 2 with a fixed 8000, the others run from 5 to 94. Family
      // bookings are those with i = 1, 11, 21 and so on, so they are of type 1 throughout.
      const type = i % 20 ? 1 : 2
      // Needs at least one category of either type: with none, the index below is NaN and taking
      // it apart throws.
      const mine = categories.filter(category => category.type === type)
      const { id, name } = mine[i % mine.length]
      const remark = `第 ${i} 笔`
      const amount = type === 1 ? 5 + (i % 90) : 8000
      return {
        accountDate: day,
        type,
        amount,
        remark,
        categoryId: id,
        categoryName: name,
        ...(i % 10 === 1 && { familyId }),
      }
    },
  ],
  notification: [300, ({ i }) => ({ title: `提醒 ${i}`, content: sentence })],
  book: [100, ({ i }) => ({ title: `书 ${i}`, totalPages: 300, currentPage: 3 * i })],
}

/** Answers the app's pages, and of each kind the id of the newest record. */
export async function liveFor(years, { userId, call, dataDir }) {
  // Asked of the running server before the database is opened here, since the bookings below need
  // the family's id and the categories.
  const { id: familyId } = await call('/tallora/family/create', { name: '家' })
  const categories = await call('/tallora/account/category/list')
  const team = await call('/tallora/team/create', { name: '小队' })
  // Serves nobody: without a port or a socket it only turns the server's TypeScript into modules
  // that can be loaded here.
  const vite = await createServer({ server: { middlewareMode: true, ws: false }, appType: 'custom', logLevel: 'error' })
  // The results are taken apart in the order of these names. Of 'app' nothing is taken, but
  // loading it brings in the modules of all features by its eager glob.
  const modules = ['app', 'database', 'owner', 'kinds'].map(name => vite.ssrLoadModule(`/server/${name}.ts`))
  const [, { Db }, { ownerOf }, { kinds }] = await Promise.all(modules)
  const { routes } = await vite.ssrLoadModule('/app/marlo/config/routes.ts')
  const db = new Db(dataDir)
  const owner = ownerOf(Number(userId), db, Date.now())
  // Counts back from one fixed moment, in UTC days; a negative number lies ahead, so ago(-7) is a
  // week from now.
  const ago = days => new Date(owner.at - Math.round(days) * 86_400_000).toISOString().slice(0, 10)
  const made = {}
  // The order of the kinds matters: idOf finds only what was made before, so schedule must stand
  // above assignment, and task above focus.
  for (const [name, [afterTen, recordOf]] of Object.entries(records)) {
    // Rounded up, so that a short time still gives something of each kind: 125 periods in ten
    // years make 13 in one.
    const count = Math.ceil((afterTen * years) / 10)
    const ids = []
    const about = i => ({
      i,
      left: count - i,
      ago,
      day: ago(((count - i) * 365 * years) / count),
      // Goes round the ids already made. With 20 habits, check-ins 20 to 39 share a day and reach
      // each habit once.
      idOf: kind => made[kind][i % made[kind].length],
      categories,
      familyId,
    })
    // One transaction for each kind, so thousands of records aren't committed one by one.
    db.transaction(() => {
      for (let i = 1; i <= count; i++) ids.push(kinds.get(name).create(owner, recordOf(about(i))))
    })
    made[name] = ids
  }
  // The writes must be on the disk before the database is closed and the caller reads it through
  // its own server.
  await db.saved()
  db.close()
  await vite.close()
  // The newest is the one made last, not the latest by date: a diary's days run backwards with i.
  const newest = Object.entries(made).map(([kind, ids]) => [kind, ids.at(-1)])
  return { routes, ids: { team, ...Object.fromEntries(newest) } }
}
