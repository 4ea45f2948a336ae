import { del, fields, get, post, put } from '../table'

export const CartApi = {
  getCartList: get('/trade/cart/list', { auth: true, loading: false }),
  addCart: post('/trade/cart/add', { body: fields, auth: true, toast: '已添加到购物车~' }),
  updateCartCount: put('/trade/cart/update-count', { body: fields }),
  updateCartSelected: put('/trade/cart/update-selected', { body: fields }),
  deleteCart: del('/trade/cart/delete', { query: ['ids'] }),
}

export default CartApi
