// The one place where the shop meets those who take the money.
import { type Fields, fieldsOf, type Id, isOk, parseJson, textOf } from '#core/value'
import { PayOrderApi } from '@/marlo/api/pay/order'
import { helper } from '@/marlo/helper'
import { platformName } from '@/marlo/platform/name'
import { useProvider } from '@/marlo/platform/provider'
import { router } from '@/marlo/router'
import { complain, dialog, toast } from '@/phone/feedback'
import { pages } from '@/phone/nav'
import { requestPayment } from '@/phone/payment'

export type OrderType = 'goods' | 'recharge'
/**
 * An attempt that was given up, or that goes on elsewhere, has neither state: it ends with
 * undefined.
 */
export type PayState = 'success' | 'fail'

export interface PayMethod {
  icon: string
  title: string
  value: string
  /**
   * Methods that can't be used stay in the list with this set, so whoever shows them has to look
   * at it.
   */
  disabled: boolean
}

const pictures = '/static/img/shop/pay'
/** With the channels that open each, by platform; `any` is for all of them. */
const methods: (Omit<PayMethod, 'disabled'> & { channels: Record<string, string> })[] = [
  {
    icon: `${pictures}/wechat.png`,
    title: '微信支付',
    value: 'wechat',
    channels: { App: 'wx_app', WechatOfficialAccount: 'wx_pub', WechatMiniProgram: 'wx_lite' },
  },
  {
    icon: `${pictures}/alipay.png`,
    title: '支付宝支付',
    value: 'alipay',
    channels: {
      App: 'alipay_app',
      H5: 'alipay_wap',
      WechatOfficialAccount: 'alipay_wap',
      WechatMiniProgram: 'alipay_wap',
    },
  },
  { icon: `${pictures}/wallet.png`, title: '余额支付', value: 'wallet', channels: { any: 'wallet' } },
  { icon: `${pictures}/apple.png`, title: 'Apple Pay', value: 'apple', channels: {} },
  { icon: `${pictures}/wallet.png`, title: '模拟支付', value: 'mock', channels: { any: 'mock' } },
]

/** What can be chosen where these channels are open. */
export const getPayMethods = (open: readonly string[]): PayMethod[] =>
  methods.map(({ channels, ...method }) => {
    // `any` goes before the platform's own channel. On `App`, open channels `['wx_app', 'wallet']`
    // enable `wechat` and `wallet`; `alipay` lacks `alipay_app`, and `apple`, having no channels,
    // is disabled everywhere.
    const channel = channels.any ?? channels[platformName]
    return { ...method, disabled: !channel || !open.includes(channel) }
  })

const weixinChannels: Record<string, string> = {
  App: 'wx_app',
  H5: 'wx_wap',
  WechatOfficialAccount: 'wx_pub',
  WechatMiniProgram: 'wx_lite',
}
/**
 * Empty on a platform that the table doesn't list.
 */
export const getWeixinPayChannelCode = () => weixinChannels[platformName] ?? ''

export async function goBindWeixin() {
  // Binding starts only after a yes, and a provider without `bind` is passed over.
  if (await dialog({ title: '微信支付', content: '请先绑定微信再使用微信支付' })) await useProvider('wechat').bind?.()
}

/** Whoever has left the cashier before it was paid stays where he is. */
export function goPayResult(id: Id, orderType: OrderType, payState?: PayState) {
  // Looked up now and not when the attempt began, since the user may have moved on while the
  // payment ran.
  const top = pages().at(-1)
  // The route alone isn't enough: a cashier opened for order 6 must not show the result of order
  // 5. Query values are text, hence `String(id)`.
  if (top?.route === 'pages/pay/index' && top.query.id === String(id))
    router.redirect('/pages/pay/result', { id, orderType, payState })
}

/** What the server says when the account that pays isn't the one that orders. */
const otherAccount = /无效的openid|下单账号与支付账号不一致/
/**
 * Compared as whole texts, each with its own service: `requestPayment:fail cancel` from `alipay`
 * is a failure, not a change of mind.
 */
const cancelled = {
  wxpay: 'requestPayment:fail cancel',
  alipay: 'requestPayment:fail [paymentAlipay:62001]user cancel',
}
type Outcome = Promise<PayState | undefined>

/** One attempt to pay. It begins at once. */
export default class MallPay {
  /** Whether it led on to the page with its result. */
  readonly done: Promise<boolean>

  constructor(
    readonly payment: string,
    readonly orderType: OrderType,
    readonly id: Id,
  ) {
    // The constructor's parameter properties are set before this line, so `payAction` can already
    // read them.
    this.done = this.payAction()
  }

  async payAction() {
    const isMiniProgram = platformName === 'WechatMiniProgram'
    const ways: Record<string, () => Outcome> = {
      wechat: () => (isMiniProgram ? this.wechatMiniProgramPay() : this.wechatAppPay()),
      alipay: () => (isMiniProgram ? this.copyPayLink() : this.alipay()),
      wallet: () => this.walletPay(),
      mock: () => this.mockPay(),
    }
    // A method without an entry here, such as `apple`, ends as undefined and never reaches the
    // server.
    const state = await ways[this.payment]?.()
    if (state) goPayResult(this.id, this.orderType, state)
    // True as soon as there was a state, even if `goPayResult` then found another page on top and
    // stayed there.
    return state !== undefined
  }

  /** What the service is to be shown; nothing, where the server opens no payment. */
  async prepay(channelCode: string) {
    // These two channels need the payer's openid. Without one no order is submitted, and the user
    // is asked to bind his account instead.
    const isBound = ['wx_pub', 'wx_lite'].includes(channelCode)
    const openid = isBound && (await useProvider('wechat').getOpenid?.(true))
    if (isBound && !openid) return void goBindWeixin()
    const order = { id: this.id, channelCode, channelExtras: openid ? { openid } : {} }
    const reply = await PayOrderApi.submitOrder(order)
    // This text may be empty for an opened payment, as with the wallet, so callers must compare
    // with undefined and not test for truth.
    if (isOk(reply)) return textOf(fieldsOf(reply.data).displayContent)
    // Not awaited: `prepay` gives undefined at once, while the question about binding is still
    // open.
    if (reply && otherAccount.test(reply.msg)) void goBindWeixin()
  }

  async walletPay(): Outcome {
    // No payment sheet follows here, so the server's acceptance of the order is already the
    // success.
    return (await this.prepay('wallet')) === undefined ? undefined : 'success'
  }
  async mockPay(): Outcome {
    return (await this.prepay('mock')) === undefined ? undefined : 'success'
  }
  async alipay(): Outcome {
    const orderInfo = await this.prepay('alipay_app')
    return orderInfo === undefined ? undefined : this.ask('alipay', { orderInfo })
  }
  async wechatAppPay(): Outcome {
    const shown = await this.prepay('wx_app')
    // Any undefined from `prepay` ends here with a complaint and without a result page, so the
    // user can try again from the cashier.
    if (shown === undefined) return void complain('获取支付信息失败')
    return this.ask('wxpay', weixinOrder(shown), '支付失败：')
  }
  async wechatMiniProgramPay(): Outcome {
    const shown = await this.prepay('wx_lite')
    // No complaint is passed, so a failure shows no toast and just leads to the result page.
    return shown === undefined ? undefined : this.ask('wxpay', weixinOrder(shown))
  }
  /** It is paid elsewhere, whenever that may be. */
  async copyPayLink(): Outcome {
    // The order is submitted before the question is put, so it exists even if the user declines to
    // copy the link.
    const link = await this.prepay('alipay_wap')
    const question = { title: '支付宝支付', content: '复制链接到外部浏览器', confirmText: '复制链接' }
    if (link !== undefined && (await dialog(question))) await helper.copyText(link)
    return undefined
  }

  /** Whoever only changed his mind may choose again. */
  private async ask(service: keyof typeof cancelled, order: Fields, complaint = ''): Outcome {
    // Trouble comes back as text; an empty one means paid.
    const trouble = await requestPayment(service, order)
    if (!trouble) return 'success'
    // `void` makes this undefined, which keeps `payAction` from leaving the cashier.
    if (trouble === cancelled[service]) return void toast('支付已手动取消')
    if (complaint) toast(complaint + trouble)
    return 'fail'
  }
}

function weixinOrder(shown: string): Fields {
  // Two of the words may come in either spelling, and the camel-case one wins:
  // `{"timestamp":"1","noncestr":"n"}` gives `timeStamp` "1" and `nonceStr` "n".
  const { timeStamp, timestamp, nonceStr, noncestr, packageValue, signType, paySign } = fieldsOf(parseJson(shown))
  return {
    timeStamp: timeStamp ?? timestamp,
    nonceStr: nonceStr ?? noncestr,
    package: packageValue,
    signType,
    paySign,
  }
}
