// @vitest-environment happy-dom
// A form stands open on the phone while the tablet writes: nothing that anybody typed is lost, and what gave way is a tap
// away on both.
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { addDays, mondayOf, toDateString } from '#core/date'
import { listNameOf } from '#core/kinds'
import { createdId, type Fields, fieldsOf, type Id, isOk, parseJson } from '#core/value'
import { pause, startWorld } from './device'

// else both would keep their things in the same place
vi.hoisted(() => Object.defineProperty(window, 'localStorage', { value: undefined }))

/**
 * One line of the table: how to make a record, reach its form, type into one field, and change a
 * different field from the tablet meanwhile. The field in other must not be the one in text, or
 * the first round could not show that both changes survive.
 */
interface Form {
  kind: string
  /** As the tablet makes it; `make` answers the id of another one that it belongs to. */
  record: Fields | ((make: (kind: string, record: Fields) => Promise<Id>) => Promise<Fields>)
  /** The page, for a record with an id. */
  page: (id: Id, record: Fields) => string
  /** What is tapped to get from there to the form; the record's text has changed meanwhile. */
  taps?: (text: string) => (string | { last: string })[]
  /** A field on screen, and its name in the record. */
  text: [label: string, field: string]
  /** What the tablet changes in the meantime. */
  other: Fields
  /**
   * The label of the button that saves; without it the test taps '保存'.
   */
  save?: string
  /** It belongs to several people: who deletes it means it. */
  isShared?: true
}
/**
 * For pages that take the record from their address: byId('/pages/memo/edit') called with 7 gives
 * '/pages/memo/edit?id=7'.
 */
const byId = (path: string) => (id: Id) => `${path}?id=${id}`
/**
 * For pages that list their records: the address stays the same, and the taps lead to the form.
 */
const always = (path: string) => () => path
const day = '2027-03-01'
/** Of the week that the page begins with. */
const monday = mondayOf(toDateString(new Date()))

const task = { title: '交房租', description: '', dueDate: `${day}T15:00:00` }
const memo = { title: '会议', content: '旧的' }
const countdown = { title: '生日', targetDate: day, isRepeat: true }
/** Forms that only make something, or write what this device alone has. */
const others = [
  'marlo/components/m-feedback-form/m-feedback-form.vue',
  'marlo/components/tallo-quick-input/tallo-quick-input.vue',
  'pages/account/parts/quick-dialog.vue',
  'pages/goods/comment/add.vue',
  'pages/order/aftersale/apply.vue',
  'pages/order/aftersale/return-delivery.vue',
  'pages/tallora/plugin-config/index.vue',
  'pages/template/parts/apply-sheet.vue',
  'pages/user/custom-theme-editor.vue',
]
const profile = 'pages/index/parts/profile/edit-form.vue'
/**
 * The keys are paths below the app folder, written just as findForms answers them. They also name
 * the tests.
 */
const forms: Record<string, Form> = {
  'marlo/components/m-group-form/m-group-form.vue': {
    kind: 'team',
    record: { name: '小队', description: '旧的' },
    page: byId('/pages/tallora/team/detail'),
    taps: () => ['编辑'],
    text: ['描述', 'description'],
    other: { name: '大队' },
    isShared: true,
  },
  'pages/account/add.vue': {
    kind: 'account',
    record: { type: 'expense', amount: 12, category: '餐饮', date: day, note: '午饭' },
    page: byId('/pages/account/add'),
    text: ['备注', 'note'],
    other: { amount: 15 },
  },
  'pages/account/categories.vue': {
    kind: 'accountCategory',
    record: { name: '花草', type: 1, icon: '🌱', remark: '旧的' },
    page: always('/pages/account/categories'),
    // The name can be fixed here because the test only changes the remark and the icon.
    taps: () => ['花草'],
    text: ['备注', 'remark'],
    other: { icon: '🌵' },
  },
  'pages/account/wallets.vue': {
    kind: 'accountWallet',
    record: { name: '零钱', type: 'cash' },
    page: always('/pages/account/wallets'),
    taps: () => ['编辑'],
    text: ['名称', 'name'],
    other: { type: 'bank' },
  },
  'pages/countdown/edit.vue': {
    kind: 'countdown',
    record: countdown,
    page: byId('/pages/countdown/edit'),
    text: ['标题', 'title'],
    other: { description: '买蛋糕' },
  },
  'pages/countdown/parts/countdown-sheet.vue': {
    kind: 'countdown',
    record: countdown,
    page: always('/pages/countdown/list'),
    // The argument is the field's present text, because the rounds before have renamed the record
    // and its old title is no longer on screen.
    taps: text => [text],
    text: ['名称', 'title'],
    other: { description: '买蛋糕' },
    save: '保存修改',
  },
  'pages/diary/edit.vue': {
    kind: 'diary',
    record: { diaryDate: '2026-12-01', content: '旧的' },
    page: byId('/pages/diary/edit'),
    text: ['记录今天的想法...', 'content'],
    other: { weather: '雨天' },
  },
  'pages/diary/list.vue': {
    kind: 'diary',
    record: { diaryDate: '2026-12-02', content: '旧的' },
    page: always('/pages/diary/list'),
    // The first tap is on the entry with its present text, the second opens it for editing.
    taps: text => [text, '编辑'],
    text: ['今天发生了什么...', 'content'],
    other: { weather: '雨天' },
  },
  'pages/goal/edit.vue': {
    kind: 'goal',
    record: { title: '跑步', targetCount: 5, startDate: '2027-01-01', endDate: day },
    page: byId('/pages/goal/edit'),
    text: ['目标名称', 'title'],
    other: { description: '每天早上' },
  },
  'pages/habit/edit.vue': {
    kind: 'habit',
    record: { title: '喝水', targetDays: 21, startDate: '2027-01-01', endDate: day },
    page: byId('/pages/habit/edit'),
    text: ['习惯名称', 'title'],
    other: { description: '八杯' },
  },
  'pages/index/parts/planning/plan-form.vue': {
    kind: 'plan',
    record: { title: '读书', type: 'week', startDate: monday, endDate: addDays(monday, 6) },
    page: always('/pages/index/planning'),
    taps: text => [text],
    text: ['标题', 'title'],
    other: { note: '两本' },
  },
  'pages/index/parts/planning/years-form.vue': {
    kind: 'fiveYearPlan',
    record: { label: '一五计划', startYear: 2025, endYear: 2029, remark: '旧的' },
    page: always('/pages/index/planning'),
    // Several buttons may be called '编辑' in the popup, and the last of them is meant. A plain
    // string would take the first that fits.
    taps: () => ['更多操作', '五年规划分类', { last: '编辑' }],
    text: ['请输入备注（可选）', 'remark'],
    other: { startYear: 2026, endYear: 2030 },
    save: '确定',
  },
  'pages/index/parts/schedule/task-form.vue': {
    kind: 'task',
    record: task,
    page: always('/pages/index/schedule'),
    taps: text => [text],
    text: ['标题', 'title'],
    other: { description: '带现金' },
  },
  'pages/memo/edit.vue': {
    kind: 'memo',
    record: memo,
    page: byId('/pages/memo/edit'),
    text: ['写点什么...', 'content'],
    other: { title: '季度会议' },
  },
  'pages/memo/list.vue': {
    kind: 'memo',
    record: memo,
    page: always('/pages/memo/list'),
    taps: text => [text],
    text: ['备忘内容...', 'content'],
    other: { title: '季度会议' },
    save: '完成',
  },
  'pages/period/record.vue': {
    kind: 'period',
    record: { startDate: '2026-12-01', endDate: '2026-12-05', note: '旧的' },
    page: byId('/pages/period/record'),
    text: ['备注', 'note'],
    other: { endDate: '2026-12-06' },
    save: '保存记录',
  },
  'pages/schedule/assignment-edit.vue': {
    kind: 'assignment',
    record: { title: '作文', description: '' },
    page: byId('/pages/schedule/assignment-edit'),
    text: ['作业标题', 'title'],
    other: { description: '八百字' },
  },
  'pages/schedule/edit.vue': {
    kind: 'schedule',
    record: { name: '数学', dayOfWeek: 1, startTime: '08:00', endTime: '09:00' },
    page: byId('/pages/schedule/edit'),
    text: ['课程名称', 'name'],
    other: { location: '三楼' },
  },
  'pages/schedule/exam-edit.vue': {
    kind: 'exam',
    record: { title: '期末', examDate: day },
    page: byId('/pages/schedule/exam-edit'),
    text: ['考试标题', 'title'],
    other: { location: '三楼' },
  },
  'pages/schedule/semester-edit.vue': {
    kind: 'semester',
    record: { name: '春季', startDate: '2027-02-01', endDate: '2027-07-01' },
    page: byId('/pages/schedule/semester-edit'),
    text: ['学期名称', 'name'],
    other: { remark: '五月放假' },
    save: '保存修改',
  },
  'pages/tallora/dashboard-builder/index.vue': {
    kind: 'dashboard',
    record: { name: '工作', widgets: [{ id: 'a', title: '趋势', size: 'medium' }] },
    page: byId('/pages/tallora/dashboard-builder/index'),
    text: ['仪表板名称', 'name'],
    other: { widgets: [{ id: 'a', title: '一周', size: 'medium' }] },
    save: '保存仪表板',
  },
  'pages/tallora/diary-edit.vue': {
    kind: 'diary',
    record: { diaryDate: '2026-12-03', content: '旧的' },
    page: byId('/pages/tallora/diary-edit'),
    text: ['记录今天的点点滴滴...', 'content'],
    other: { weather: '雨天' },
    save: '保存日记',
  },
  'pages/template/create.vue': {
    kind: 'smartTemplate',
    record: { name: '周报', templateType: 'TASK', category: 'WORK', title: '写周报', about: '旧的' },
    page: byId('/pages/template/create'),
    text: ['任务标题', 'title'],
    other: { about: '周五以前' },
    save: '保存修改',
  },
  'pages/todo/edit.vue': {
    kind: 'task',
    record: task,
    page: byId('/pages/todo/edit'),
    text: ['任务标题', 'title'],
    other: { description: '带现金' },
  },
  'pages/user/address/edit.vue': {
    kind: 'address',
    record: { name: '小明', mobile: '13900000000', areaId: 310106, areaName: '上海市 静安区', detailAddress: '一号' },
    page: byId('/pages/user/address/edit'),
    text: ['详细地址', 'detailAddress'],
    other: { mobile: '13911111111' },
  },
  'pages/user/automation-rule-editor.vue': {
    kind: 'automationRule',
    record: { name: '提醒', trigger: 'task_completed', actions: '[{"type":"create_memo","config":{"content":"好"}}]' },
    // This page reads its id under another name, so byId does not fit.
    page: id => `/pages/user/automation-rule-editor?ruleId=${id}`,
    text: ['规则名称', 'name'],
    other: { description: '做完以后' },
  },
  'pages/workspace/index.vue': {
    kind: 'workspace',
    record: { name: '家' },
    page: always('/pages/workspace/index'),
    taps: text => [`编辑：${text}`],
    text: ['名称 *', 'name'],
    other: { description: '装修' },
  },
  'pages/workspace/parts/block-sheets.vue': {
    kind: 'block',
    // A block needs a page and a page needs a workspace, so these are made from the outside in,
    // each with the id of the one before.
    async record(make) {
      const pageId = await make('page', { workspaceId: await make('workspace', { name: '家' }), title: '菜谱' })
      return { pageId, blockType: 'text', content: '旧的', sortOrder: 1 }
    },
    // The address names the page that holds the block, not the block itself, so the id is left
    // unused and pageId comes from the record.
    page: (_, { pageId }) => `/pages/workspace/page?id=${pageId}`,
    taps: text => [text],
    text: ['输入内容', 'content'],
    other: { sortOrder: 2 },
  },
  'pages/workspace/parts/page-form.vue': {
    kind: 'page',
    record: async make => ({ workspaceId: await make('workspace', { name: '家' }), title: '菜谱' }),
    page: byId('/pages/workspace/page'),
    taps: () => ['编辑页面'],
    text: ['标题', 'title'],
    other: { icon: '🍲' },
  },
}

/**
 * Sources are read as text, not run. Tests and the pages under dev are left out, so a form there
 * needs no line in the table.
 */
const sources = import.meta.glob<string>(['../../app/**/*.{vue,ts}', '!**/*.test.ts', '!../../app/pages/dev/**'], {
  eager: true,
  query: '?raw',
  import: 'default',
})
/** What keeps typed text is called by name; a function that calls it passes that on to whoever calls it. */
function findForms() {
  // Starts from the one function that keeps typed text. Names found on the way are added to the
  // same set.
  const [calls, found] = [new Set(['useUnsaved']), new Set<string>()]
  // A Set also visits what is added while it is walked through, so the loop follows wrappers of
  // wrappers and ends when no new name turns up. A name already in the set is not added twice, so
  // circles end too.
  for (const name of calls)
    for (const [path, text] of Object.entries(sources)) {
      // Allows type arguments between the name and the bracket, so useUnsaved<Draft>( counts like
      // useUnsaved(.
      if (!new RegExp(`\\b${name}(<.*>)?\\(`).test(text)) continue
      if (path.endsWith('.vue')) found.add(path)
      else for (const [, outer = ''] of text.matchAll(/export function (use\w+)/g)) calls.add(outer)
    }
  // The second way to keep text is in a template: a sheet or dialog card that is given a form.
  for (const [path, text] of Object.entries(sources))
    if (/<(m-sheet|m-dialog-card)\s[^<]*\s:form=/.test(text)) found.add(path)
  // The sheet itself is taken out, since it only serves the forms of others.
  return [...found].map(path => path.replace('../../app/', '')).filter(path => !path.endsWith('/m-sheet.vue'))
}
test('each form has a line here', () => {
  // A new form fails here until it has a line in forms or stands among others. A line whose form
  // is gone fails as well.
  expect(findForms().sort()).toEqual([...Object.keys(forms), ...others, profile].sort())
})

const { device, person } = await startWorld()
const user = await person()
/** What is loaded later belongs to the device that was opened last. */
async function open(name: string) {
  // The imports below must follow directly on this opening, so that each device gets its own
  // modules. Opening another device in between would mix the two.
  const app = await (await device(name)).open()
  app.signIn(await user.signIn())
  const { allKinds } = await import('@/marlo/offline/kinds')
  const { hasVersions, versionsPage } = await import('@/marlo/offline/versions')
  const { default: History } = await import('@/pages/version-history/list.vue')
  const { SmartTemplateApi } = await import('@/marlo/api/tallora/smartTemplate')
  const { AddressApi } = await import('@/marlo/api/member/address')
  const { CustomizationApi } = await import('@/marlo/api/tallora/customization')
  const { TeamApi } = await import('@/marlo/api/tallora/team')
  const { LifeStageApi } = await import('@/marlo/api/tallora/lifestage')
  const { UserApi } = await import('@/marlo/api/member/user')
  const { useUserStore } = await import('@/marlo/store/user')
  const { newEntry, newPage, pageKey } = await import('@/phone/open-pages')
  const { openForms } = await import('@/marlo/offline/forms')
  // Kinds that are not in allKinds go straight to the server. They are brought under the same four
  // names here, so that recordsOf can treat them alike.
  const online = {
    smartTemplate: SmartTemplateApi,
    address: {
      create: AddressApi.createAddress,
      update: AddressApi.updateAddress,
      detail: AddressApi.getAddress,
      delete: AddressApi.deleteAddress,
    },
    automationRule: { ...CustomizationApi.automationRule, detail: CustomizationApi.automationRule.get },
    team: {
      create: TeamApi.createTeam,
      update: TeamApi.updateTeam,
      detail: TeamApi.getTeamDetail,
      delete: TeamApi.deleteTeam,
    },
  }
  return {
    ...app,
    kinds: new Map(await allKinds()),
    online,
    LifeStageApi,
    UserApi,
    useUserStore,
    hasVersions,
    versionsPage,
    History,
    newEntry,
    newPage,
    pageKey,
    openForms,
  }
}
/**
 * The tablet comes first and the phone last, because the pages are loaded later, in show, and have
 * to belong to the phone. Swapping these two lines would mount the forms with the tablet's
 * modules.
 */
const tablet = await open('tablet')
const phone = await open('phone')
/**
 * Without eager these are functions that load a page when called, which is what lets the order of
 * the openings decide whose pages they are.
 */
const pages = import.meta.glob<{ default: object }>('../../app/pages/**/*.vue')

/** A template's texts stand in one field. */
const spread = ({ templateData, ...record }: Fields): Fields => {
  // A templateData of {"title":"写周报","description":"旧的"} becomes title '写周报' and about '旧的', so
  // the table can name them like any other field. Records without templateData pass unchanged.
  const { title, description: about } = fieldsOf(parseJson(templateData))
  return templateData ? { ...record, title, about } : record
}
/**
 * The way back: title and about are packed into templateData and do not remain as fields of their
 * own. It needs both, as whatever is missing here would be missing from the packed text.
 */
const joined = ({ title, about: description, ...record }: Fields): Fields => ({
  ...record,
  templateData: JSON.stringify({ title, description, priority: 1 }),
})

/** What the tablet does to the records of a kind, whether it keeps them or not. */
function recordsOf(type: string) {
  // A kind found here is written through the calls of the offline part; any other falls through to
  // the online calls below.
  const kind = tablet.kinds.get(type)
  if (kind)
    return {
      create: async (record: Fields) => createdId(fieldsOf(await kind.calls.create(kind.payload(record), {})).data),
      async read(id: Id) {
        // Fetches before it looks, so the answer also holds what the phone has written meanwhile.
        // A record that is gone gives an empty object.
        await kind.refresh()
        return { ...kind.find(id) } as Fields
      },
      // before carries the record as the tablet last saw it, so that only the difference counts as
      // its change.
      update: (id: Id, changes: Fields) => kind.update({ id, ...changes, before: kind.find(id) }),
      remove: (id: Id) => kind.calls.delete(id, {}),
    }
  const calls = tablet.online[type as keyof typeof tablet.online]
  // Only templates need repacking; for the rest both directions hand back what they get.
  const [inside, outside] = type === 'smartTemplate' ? [joined, spread] : [(all: Fields) => all, (all: Fields) => all]
  const read = async (id: Id) => {
    const reply = await calls.detail(id)
    // A failed reply becomes an empty object, so waiting for a text simply goes on where the
    // record is not there.
    return isOk(reply) ? outside(fieldsOf(reply.data)) : {}
  }
  return {
    create: async (record: Fields) => createdId(fieldsOf(await calls.create(inside(record))).data),
    read,
    // These calls are given the whole record, so it is read first and the changes are laid over
    // it. Sending the changes alone would leave out the other fields.
    async update(id: Id, changes: Fields) {
      const before = await read(id)
      return calls.update({ ...inside({ ...before, ...changes }), id, before: inside(before) })
    },
    remove: (id: Id) => calls.delete(id),
  }
}

let taps = 0
/**
 * Without a component the page is found by its address: '/pages/memo/edit?id=7' loads
 * pages/memo/edit.vue. The history is passed in ready loaded, since each device must show its own
 * and a later load would give the phone's.
 */
async function show(device: typeof phone, address: string, component?: object) {
  component ??= (await pages[`../../app${address.split('?')[0]}.vue`]!()).default
  const page = device.newPage(device.newEntry(address), component)
  page.shown = true
  // It hangs in the real document, and popups are looked for inside this element, so screens shown
  // one after the other do not get mixed up.
  const place = document.body.appendChild(Object.assign(document.createElement('div'), { className: 'page' }))
  const view = mount(component, { global: { provide: { [device.pageKey as symbol]: page } }, attachTo: place })
  /** In the popup that lies over all else, if there is one. */
  const find = (
    what: string,
    name: string,
    names: (element: Element) => (string | null | undefined)[],
    isLast = false,
  ) =>
    vi.waitFor(
      () => {
        // The last dialog in the document order counts as the top one. What lies under it is not
        // searched, even if the name would fit there.
        const top = [...place.querySelectorAll('[role=dialog]')].at(-1) ?? place
        const all = [...top.querySelectorAll<HTMLElement>(what)]
        if (isLast) all.reverse()
        // An exact name wins over a beginning, and a beginning over a mere part. So '编辑' does not
        // hit '编辑页面' while a button called just '编辑' is there.
        const found =
          all.find(each => names(each).includes(name)) ??
          all.find(each => names(each).some(text => text?.startsWith(name))) ??
          all.find(each => names(each).some(text => text?.includes(name)))
        // Failing throws, and waitFor takes that as a reason to look again until the time is up.
        // The message shows what stood on the page instead.
        return found ?? expect.fail(`No "${name}" in ${place.textContent}`)
      },
      { timeout: 20_000 },
    )
  // The label may sit on the field or on something around it, and closest looks at the field
  // itself first.
  const nameOf = (each: Element) => each.closest('[aria-label]')?.getAttribute('aria-label')
  const fieldFor = (label: string) =>
    find('input, textarea', label, each => [each.getAttribute('placeholder'), nameOf(each)])
  return {
    async tap(what: string | { last: string }) {
      const isLast = typeof what === 'object'
      const names = (each: Element) => [each.getAttribute('aria-label'), each.textContent?.trim()]
      const look = () => find('button', isLast ? what.last : what, names, isLast)
      await look()
      await pause(2) // Vue drops a tap that comes in the millisecond in which its button was drawn
      // Looked up again after the pause, because the button may have been drawn anew and the old
      // element would no longer react.
      const found = await look()
      // Counts the taps of the whole run, so each click lands 100 further to the right than the
      // one before.
      found.dispatchEvent(new MouseEvent('click', { bubbles: true, clientX: 100 * taps++ }))
    },
    async write(label: string, text: string) {
      const field = await fieldFor(label)
      await device.rest() // nobody writes sooner than the form knows what he had left there
      // Setting the value alone tells Vue nothing; the input event is what carries the text into
      // the form.
      Object.assign(field, { value: text }).dispatchEvent(new Event('input', { bubbles: true }))
    },
    // Finds the field anew on each try, since a draft may arrive late and the field may be redrawn
    // with it.
    holds: (label: string, value: string) =>
      vi.waitFor(async () => expect(await fieldFor(label)).toMatchObject({ value }), { timeout: 20_000 }),
    sees: (text: string) => vi.waitFor(() => expect(place.textContent).toContain(text), { timeout: 20_000 }),
    close() {
      view.unmount()
      place.remove()
    },
  }
}

test.each(Object.entries(forms))('%s', async (_, form) => {
  // In this test taps means the form's own list and hides the counter of the same name, which tap
  // in show still uses.
  const {
    kind,
    page,
    taps = () => [],
    text: [label, field],
    other,
    save = '保存',
    isShared,
  } = form
  // Records are made, changed and read through the tablet, so a text seen there has really left
  // the phone.
  const records = recordsOf(kind)
  const make = (type: string, record: Fields) => recordsOf(type).create(record)
  const record = typeof form.record === 'function' ? await form.record(make) : form.record
  const id = await records.create(record)
  async function openForm() {
    // Kinds without an offline part are not in the map and are skipped here; their pages load them
    // on their own.
    await phone.kinds.get(kind)?.refresh()
    const present = await records.read(id)
    const screen = await show(phone, page(id, record))
    // The present text is used, as each round has left another one behind.
    for (const name of taps(String(present[field]))) await screen.tap(name)
    return screen
  }
  // One round: type on the phone, let the tablet do something, save on the phone, and wait until
  // the tablet reads the phone's text. With isLeft the form is closed before the tablet acts and
  // opened again afterwards.
  async function saveWhile(text: string, meanwhile: () => Promise<unknown>, isLeft = false) {
    let screen = await openForm()
    await screen.write(label, text)
    if (isLeft) screen.close()
    await meanwhile()
    await phone.kinds.get(kind)?.refresh() // news come while the form is open
    if (isLeft) {
      screen = await openForm()
      // The typed text must be back as a draft, although the tablet has written the same field in
      // the meantime.
      await screen.holds(label, text)
    }
    // The spies have to be in place before the tap. Either call will do, as handOver and sent are
    // counted together.
    const named = [...phone.openForms].flatMap(form => [vi.spyOn(form, 'handOver'), vi.spyOn(form, 'sent')])
    await screen.tap(save)
    await vi.waitFor(async () => expect(await records.read(id)).toMatchObject({ [field]: text }), { timeout: 20_000 })
    expect(named.flatMap(({ mock }) => mock.calls).length, 'its draft goes with what it saves').toBeGreaterThan(0)
    screen.close()
  }

  await saveWhile('手机写的', () => records.update(id, other))
  // The two wrote different fields, so the tablet's must still be there after the phone has saved.
  expect(await records.read(id)).toMatchObject(other)

  // Now both write the same field. The phone saves last and its text stands, while '平板写的' gives
  // way and should turn up in the history.
  await saveWhile('手机改过的', () => records.update(id, { [field]: '平板写的' }))
  await saveWhile('手机接着写的', () => records.update(id, { [field]: '平板又写的' }), true)
  const screen = await openForm()
  // Emptied first, so that the one address found after the tap is the one the history button led
  // to.
  phone.visited.length = 0
  await screen.tap('历史版本')
  await vi.waitFor(() => expect(phone.visited).toHaveLength(1))
  screen.close()
  const present = await records.read(id)
  const type = listNameOf(kind)
  expect(tablet.hasVersions(type, present)).toBe(true)
  // The phone uses the address that its button opened, the tablet one worked out from the record.
  // Both histories must show the two texts that gave way.
  const ways = [[phone, phone.visited[0]!] as const, [tablet, tablet.versionsPage(type, present)] as const]
  for (const [device, address] of ways) {
    const history = await show(device, address, device.History)
    for (const text of ['平板写的', '平板又写的']) await history.sees(text)
    history.close()
  }

  // The record is gone when the phone saves, and what was typed must bring it back under the same
  // id. Shared kinds skip this, since there the deletion stands.
  if (!isShared) await saveWhile('删掉以后写的', () => records.remove(id))
})

test('a profile keeps the name that the tablet gave it', async () => {
  // Asks the server itself, so no copy kept by a device can answer instead.
  const name = async () => (await user.ask<{ nickname: string }>('GET /member/user/get')).nickname
  const screen = await show(phone, '/pages/index/profile')
  await screen.tap('编辑资料')
  await screen.write('个性签名', '早睡')
  await tablet.UserApi.updateUser({ nickname: '小明' })
  // The new name reaches the phone while the form is open with the old one in it. Saving only the
  // signature must not send the old name back.
  await phone.useUserStore().getInfo()
  await screen.tap('保存')
  await screen.sees('早睡')
  expect(await name()).toBe('小明')
  screen.close()
})

test('a stage of life is thought out on two devices: the name that gave way is a tap away', async () => {
  // Both start from an empty name and save one after the other. The phone's name was there first,
  // so the tablet's stands in the end and the phone's gives way.
  for (const [device, profileName] of [[phone, '手机起的'] as const, [tablet, '平板起的'] as const])
    await device.LifeStageApi.saveWizardProgress({ currentStep: 1, profileName, before: { profileName: '' } })
  const screen = await show(phone, '/pages/tallora/lifestage-wizard')
  await screen.holds('档案名称', '平板起的')
  phone.visited.length = 0
  await screen.tap('历史版本')
  await vi.waitFor(() => expect(phone.visited).toHaveLength(1))
  screen.close()
  // The address comes from the button itself, so this also shows that it leads to the right
  // history.
  const history = await show(phone, phone.visited[0]!, phone.History)
  await history.sees('手机起的')
  history.close()
})
