// What the plugin marketplace shows: samples, and called that wherever they stand. There is nothing behind them to run.
import { pluginCategories, publishedStatus } from '#core/plugin'

/**
 * An author who bears exactly this name counts as official in pluginOf, and only official plugins
 * get screenshots: a sample that spells it otherwise loses both without an error.
 */
const house = '澄序记'
/** Between blanks: sign, name, author, downloads, rating, what it is for, what it offers. */
const samples: Record<keyof typeof pluginCategories, string> = {
  productivity: `
    🍅 番茄计时 澄序记 12860 4.8 专注二十五分钟，休息五分钟 时长可调、休息提醒
    📋 会议纪要 林间工作室 3420 4.3 记下结论，会后列成清单 议题模板、待办汇总
    🧮 工时估算 半格纸 960 4.1 把大任务拆小，估估要多久 拆分任务、对比实际
    📎 剪报夹 纸飞机 2180 4.4 好句子和链接收在一处 分类收藏、关键词查找`,
  lifestyle: `
    🧺 家务轮值 澄序记 8740 4.7 一周家务谁来做，一目了然 每周排班、完成打勾
    🛒 买菜清单 小院子 5310 4.6 按摊位整理，买一样划一样 按摊位分组、常买菜品
    🪴 浇花提醒 小院子 2640 4.5 每盆花多久浇一次，替你记着 单独设置、浇水记录
    🧳 行李清点 慢慢走 1870 4.2 出门前点一遍，不落东西 按天数生成、常用清单`,
  education: `
    🔤 单词卡片 澄序记 15230 4.9 每天二十张，快忘时再见一面 自建词表、间隔复习
    📐 错题本 灯下 6120 4.6 错题按科目收好，考前过一遍 按科目整理、标记掌握
    🎓 论文进度 灯下 1490 4 从开题到答辩，日子排清楚 阶段模板、截止倒数
    ✍️ 练字打卡 半格纸 1130 4.3 每天一页字，月底翻回来看 每日一字、作品对比`,
  entertainment: `
    🎬 观影记录 澄序记 7350 4.5 看过的记一笔，想看的排上队 想看与看过、个人评分
    🎲 今天玩什么 纸飞机 2890 4.2 拿不定主意时，替你抽一个 自定选项、不重复抽取
    🎸 练琴日志 慢慢走 820 4.4 练了什么、练了多久，都有数 曲目清单、时长统计
    📷 一日一图 林间工作室 3960 4.7 每天一张照片，年底拼成墙 每日一张、年度拼图`,
  health: `
    💧 喝水提醒 澄序记 11480 4.6 一天八杯水，到点提醒一下 杯数目标、安静时段
    😴 睡眠日记 晚风 4570 4.4 几点睡几点醒，找出规律 入睡与起床、每周小结
    🧘 三分钟拉伸 晚风 3280 4.5 坐久了站起来，跟着动一动 图示动作、久坐提醒
    🥗 三餐记录 小院子 1760 4.1 不算热量，只看吃得匀不匀 早中晚三餐、蔬果计数`,
  finance: `
    🐷 存钱罐 澄序记 9120 4.7 给愿望定个数，一点点存 多个愿望、进度提醒
    🧾 聚餐分账 半格纸 5840 4.8 谁付了多少、该给谁，一次算清 按人分摊、结果可分享
    🔁 订阅管家 晚风 2370 4.3 自动扣费的都列出来，不用就停 扣费日提醒、年度合计
    🏠 房贷试算 灯下 1980 4.2 填好本金和年限，月供就有数 两种还款方式、提前还款`,
}

/** Pictures that need no files of their own. */
const picture = (width: number, height: number, body: string) => {
  const ground = '<rect width="100%" height="100%" fill="#eef2ff"/>'
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${ground}${body}</svg>`
  // Base64 is taken of the UTF-8 bytes, so emoji survive, and the quotes, blanks and # of the
  // markup need no escaping in the address.
  return `data:image/svg+xml;base64,${Buffer.from(svg).toString('base64')}`
}
const sign = (icon: string, y: number) => `<text x="50%" y="${y}" text-anchor="middle" font-size="52">${icon}</text>`
const iconOf = (icon: string) => picture(96, 96, sign(icon, 67))
/**
 * Rows begin 40 apart: four lie at 130, 170, 210 and 250, and the last ends at 278. Five still fit
 * into the height of 320, a sixth would begin at 330.
 */
const screenshotOf = (icon: string, rows: number) => {
  const drawn = Array.from(
    { length: rows },
    (_, i) => `<rect x="16" y="${130 + 40 * i}" width="148" height="28" rx="8"/>`,
  )
  return picture(180, 320, `${sign(icon, 90)}<g fill="#fff">${drawn.join('')}</g>`)
}

/**
 * Ids follow the order in which this module makes its plugins: the 24 samples get 1 to 24, the two
 * own ones 25 and 26. A sample put in between shifts every id after it. The id is also the day in
 * updateTime, so beyond 31 that is no date any more.
 */
let made = 0
function pluginOf(categoryId: keyof typeof pluginCategories, sample: string) {
  // Exactly one blank parts the seven pieces. A blank within a description would push its rest
  // into the features, and what follows the seventh piece is dropped.
  const [icon = '', name = '', author = '', downloads, rating, description = '', features = ''] = sample.split(' ')
  // Installs and ratings are derived from this: 12860 downloads give 7716 installs and, from
  // 321.5, 322 ratings.
  const downloadCount = Number(downloads)
  const id = ++made
  const iconUrl = iconOf(icon)
  const isOfficial = author === house
  return {
    id,
    name,
    author,
    icon: iconUrl,
    iconUrl,
    description,
    categoryId,
    categoryName: pluginCategories[categoryId],
    version: `1.${id % 4}.0`,
    price: 0,
    isOfficial,
    downloadCount,
    installCount: Math.round(downloadCount * 0.6),
    averageRating: Number(rating),
    ratingCount: Math.round(downloadCount / 40),
    updateTime: `2026-12-${String(id).padStart(2, '0')}T10:00:00`,
    size: 180_000 + id * 97_000,
    screenshots: isOfficial ? [4, 2].map(rows => screenshotOf(icon, rows)) : [],
    features: features.split('、'),
    status: publishedStatus,
  }
}

const categories = Object.keys(samples) as (keyof typeof samples)[]
/**
 * Without trim, the line break that opens each text would yield an empty first sample, and so a
 * nameless plugin.
 */
export const catalogue = categories.flatMap(category =>
  samples[category]
    .trim()
    .split(/\n */)
    .map(sample => pluginOf(category, sample)),
)

/** Everybody finds them among his own: one with a price, so that its revenue can be looked at, and a draft. */
export const ownPlugins = [
  {
    ...pluginOf('productivity', '📊 习惯周报 我 1280 4.4 每周一把上周的打卡画成图 自动汇总、按习惯对比'),
    price: 6,
  },
  { ...pluginOf('lifestyle', '🌤️ 天气便签 我 0 0 出门前看一眼，该带伞就带伞 早晨提醒'), status: 0 },
]
