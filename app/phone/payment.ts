import type { Fields } from '#core/value'

/** Has a payment service's own app pay. Answers what went wrong, '' when it is paid. A browser reaches none. */
export const requestPayment = async (_service: 'wxpay' | 'alipay', _order: Fields): Promise<string> =>
  'requestPayment:fail 此设备不支持这种支付方式'
