/*
 * Lists, reads and changes a member's addresses; creating and updating send the caller's record as
 * it is, reading and deleting one take its id.
 */
import { del, fields, get, post, put } from '../table'

export const AddressApi = {
  getAddressList: get('/member/address/list'),
  createAddress: post('/member/address/create', { body: fields, toast: '保存成功' }),
  updateAddress: put('/member/address/update', { body: fields, toast: '更新成功' }),
  getAddress: get('/member/address/get', { query: ['id'] }),
  deleteAddress: del('/member/address/delete', { query: ['id'] }),
}

export default AddressApi
