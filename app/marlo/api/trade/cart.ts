import { del, fields, get, post, put } from '../table'

/** What became of them the cart itself shows: a tap on "−" that got lost isn't offered again days later. */
const shown = { loading: false, outcome: false } as const

/** None covers the page: who taps "−" five times means each of them. */
export const CartApi = {
  getCartList: get('/trade/cart/list', { auth: true, loading: false }),
  addCart: post('/trade/cart/add', { body: fields, auth: true, loading: false, toast: '已添加到购物车~' }),
  updateCartCount: put('/trade/cart/update-count', { body: fields, ...shown }),
  updateCartSelected: put('/trade/cart/update-selected', { body: fields, ...shown }),
  deleteCart: del('/trade/cart/delete', { query: ['ids'], ...shown }),
}

export default CartApi
