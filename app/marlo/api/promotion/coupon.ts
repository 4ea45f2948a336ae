import { fields, get, post } from '../table'

/** Templates are what the shop hands out; a coupon is what a shopper took from one. */
export const CouponApi = {
  getCouponTemplateList: get('/promotion/coupon-template/list', { query: ['spuId', 'productScope', 'count'] }),
  getCouponTemplatePage: get('/promotion/coupon-template/page', { query: fields }),
  getCouponPage: get('/promotion/coupon/page', { query: fields, auth: true }),
  getCouponTemplate: get('/promotion/coupon-template/get', { query: ['id'] }),
  getCoupon: get('/promotion/coupon/get', { query: ['id'], auth: true }),
  takeCoupon: post('/promotion/coupon/take', { body: ['templateId'], auth: true }),
  getUnusedCouponCount: get('/promotion/coupon/get-unused-count', { auth: true, loading: false, silent: true }),
}

export default CouponApi
