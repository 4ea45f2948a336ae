/*
 * Lists, checks, adds and removes favourites. Both changes need a signed-in user and send `spuId`
 * in the body, even the DELETE.
 */
import { del, fields, get, post } from '../table'

export const ProductFavoriteApi = {
  getFavoritePage: get('/product/favorite/page', { query: fields }),
  isFavoriteExists: get('/product/favorite/exits', { query: ['spuId'] }),
  createFavorite: post('/product/favorite/create', { body: ['spuId'], auth: true, toast: '收藏成功' }),
  deleteFavorite: del('/product/favorite/delete', { body: ['spuId'], auth: true, toast: '取消成功' }),
}

export default ProductFavoriteApi
