// What the shop sells when it opens. From then on it is the shop's own: nothing here is looked at again.
import { type DeliveryType, deliveryTypes, type onSale } from '#core/goods'

/**
 * Holds plain data with no logic beyond numbering the stores: goods lie two levels deep, under a
 * group and a smaller group, and beside them stand three places for pick-up. The type fixes what
 * an entry may say, and most of it is optional, so an entry names only what sets it apart. Prices
 * and surcharges are in yuan and add up: the mug at 39 costs 49 in its 500 ml size. Address and
 * telephone of a store come from its position in the list, so moving one changes both.
 */
export interface Article {
  name: string
  introduction: string
  /** The name of its pictures in `pictures/`. */
  picture: string
  /** In yuan. */
  price: number
  /** What can be chosen, each with the yuan that it adds. */
  choices?: Record<string, Record<string, number>>
  /**
   * Left out and 0 are two different things here: the floor lamp says 0 and so starts with nothing
   * to sell, while its neighbours say nothing at all. Code that reads this must test for
   * undefined, as a test for truth would take the lamp for an entry without a number.
   */
  stock?: number
  /**
   * Only the cake mould sets this, to 0, the one value besides onSale that the type lets through.
   * As onSale is imported as a type only, an entry can't use it as a value unless that import
   * changes.
   */
  status?: 0 | typeof onSale
  /**
   * Narrows how an article can reach its buyer: the shelf is for pick-up only, the desk calendar
   * for express only. Entries that leave it out name no restriction.
   */
  deliveryTypes?: DeliveryType[]
  /** In percent, for the first days. */
  discount?: number
}

/** Where buyers can fetch what they ordered: places that nobody finds, and telephones that nobody has. */
export const stores = [
  { name: '静安店', areaName: '上海市 上海市 静安区', latitude: 31.2297, longitude: 121.4486 },
  { name: '海淀店', areaName: '北京市 北京市 海淀区', latitude: 39.9592, longitude: 116.2985 },
  { name: '天河店', areaName: '广东省 广州市 天河区', latitude: 23.1247, longitude: 113.3612 },
].map((store, i) => ({
  ...store,
  detailAddress: `示例路 ${i + 1} 号`,
  phone: `000-0000-000${i + 1}`,
  logo: 'shopping-bag',
  openingTime: '10:00',
  closingTime: '21:00',
}))

/**
 * The order written here is kept by whoever walks through the keys, since JavaScript returns text
 * keys in the order of insertion. Keys that are bare whole numbers would break that: they come
 * first, by size. So an option such as '350 毫升' keeps its place through its unit, where a plain
 * 350 might not.
 */
export const assortment: Record<string, Record<string, Article[]>> = {
  家居: {
    杯子: [
      {
        name: '雾面陶瓷马克杯',
        introduction: '厚实杯壁，热茶多暖一会儿',
        picture: 'coffee',
        price: 39,
        choices: { 颜色: { 米白: 0, 雾蓝: 0, 陶土: 0 }, 容量: { '350 毫升': 0, '500 毫升': 10 } },
        discount: 20,
      },
      {
        name: '双层玻璃随行杯',
        introduction: '不烫手，通勤路上也能喝口热的',
        picture: 'cup-soda',
        price: 69,
        choices: { 颜色: { 透明: 0, 茶色: 5 } },
      },
    ],
    灯具: [
      {
        name: '护眼书桌台灯',
        introduction: '三档亮度，夜里读书不刺眼',
        picture: 'lamp-desk',
        price: 159,
        choices: { 颜色: { 白色: 0, 黑色: 0 } },
      },
      { name: '暖光落地灯', introduction: '给角落一点暖意', picture: 'lamp-floor', price: 329, stock: 0 },
    ],
    收纳: [
      {
        name: '松木三层置物架',
        introduction: '体积较大，请到门店自提',
        picture: 'shelving-unit',
        price: 199,
        deliveryTypes: [deliveryTypes.pickUp],
      },
    ],
  },
  文具: {
    本子: [
      {
        name: '布面横线笔记本',
        introduction: '平摊不回弹，写满一整页',
        picture: 'notebook',
        price: 28,
        choices: { 颜色: { 靛蓝: 0, 灰绿: 0, 砖红: 0 } },
      },
      {
        name: '每日计划手账',
        introduction: '一天一页，从哪天开始都行',
        picture: 'book-open',
        price: 58,
        choices: { 开本: { A6: 0, A5: 10 } },
      },
    ],
    笔具: [
      { name: '入门练字钢笔', introduction: '细尖顺滑，附一支吸墨器', picture: 'pen-tool', price: 49 },
      { name: '原木铅笔十二支', introduction: '不偏芯，好削好写', picture: 'pencil', price: 15 },
    ],
    日历: [
      {
        name: '桌面周历',
        introduction: '一眼看见这一周',
        picture: 'calendar-days',
        price: 32,
        deliveryTypes: [deliveryTypes.express],
      },
    ],
  },
  厨房: {
    锅具: [
      {
        name: '珐琅铸铁炖锅',
        introduction: '小火慢炖，一锅端上桌',
        picture: 'cooking-pot',
        price: 399,
        choices: { 口径: { '20 厘米': 0, '24 厘米': 80 } },
      },
    ],
    餐具: [
      { name: '手作汤碗', introduction: '每一只的釉色都不太一样', picture: 'soup', price: 36 },
      {
        name: '不锈钢餐具组',
        introduction: '刀叉勺齐全，带收纳盒',
        picture: 'utensils',
        price: 45,
        choices: { 份数: { 单人: 0, 双人: 40, 四人: 115 } },
      },
    ],
    烘焙: [
      {
        name: '六寸蛋糕模具',
        introduction: '活底易脱模',
        picture: 'cake-slice',
        price: 29,
        status: 0,
      },
    ],
  },
  服饰: {
    上衣: [
      {
        name: '重磅纯棉短袖',
        introduction: '洗多少次都挺括',
        picture: 'shirt',
        price: 99,
        choices: { 颜色: { 白色: 0, 藏青: 0 }, 尺码: { M: 0, L: 0, XL: 0 } },
      },
    ],
    包袋: [
      { name: '帆布购物袋', introduction: '折起来只有手掌大', picture: 'shopping-bag', price: 25 },
      {
        name: '轻量双肩包',
        introduction: '装得下电脑和一件外套',
        picture: 'backpack',
        price: 189,
        choices: { 颜色: { 墨绿: 0, 炭灰: 0 } },
      },
    ],
    雨具: [{ name: '自动折叠伞', introduction: '一按即开，抗风十骨', picture: 'umbrella', price: 79 }],
  },
  运动: {
    健身: [
      {
        name: '包胶哑铃一对',
        introduction: '不伤地板，在家也能练',
        picture: 'dumbbell',
        price: 88,
        choices: { 重量: { '2 公斤': 0, '4 公斤': 50, '6 公斤': 100 } },
      },
      { name: '五号软式排球', introduction: '手感柔软，新手不疼', picture: 'volleyball', price: 65 },
    ],
    户外: [{ name: '双人露营帐篷', introduction: '三分钟搭好，防小雨', picture: 'tent', price: 269 }],
  },
  绿植: {
    花草: [
      { name: '桌面小绿植', introduction: '一周浇一次水就好', picture: 'sprout', price: 19 },
      {
        name: '四季花种礼盒',
        introduction: '春夏秋冬各一包',
        picture: 'flower-2',
        price: 42,
      },
    ],
    园艺: [{ name: '木柄小园艺铲', introduction: '换盆松土都顺手', picture: 'shovel', price: 22 }],
  },
}
