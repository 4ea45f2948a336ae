/*
 * Declares the requests for families, their invites and their members. A family is created and
 * updated with a body of fields, and read or deleted by id. An invite is answered with its code
 * alone, through `acceptInvite` or `rejectInvite`, while a member's role or removal needs the
 * family's id as well. Some requests have two names: `getFamily` and `getFamilyDetail` are the
 * same, and `generateInviteCode` and `refreshInviteCode` differ only in the toast, so a changed
 * route has to be changed in both.
 */
import { del, fields, get, post, productApi, put } from '../table'

/** Invites, roles and members are named in the query, whatever the HTTP method. */
export const FamilyApi = productApi({
  createFamily: post('/tallora/family/create', { body: fields, toast: '创建成功' }),
  updateFamily: put('/tallora/family/update', { body: fields, toast: '更新成功' }),
  deleteFamily: del('/tallora/family/delete?id=<id>', { toast: '删除成功' }),
  getFamily: get('/tallora/family/get?id=<id>'),
  getFamilyList: get('/tallora/family/list', { loading: '加载中...' }),
  getFamilyDetail: get('/tallora/family/get?id=<id>'),
  generateInviteCode: post('/tallora/family/generate-invite-code', { query: ['familyId'], toast: '邀请码已生成' }),
  createInvite: post('/tallora/family/create-invite', { query: fields, toast: '邀请已发送', outcome: false }),
  acceptInvite: post('/tallora/family/accept-invite', { query: ['inviteCode'], toast: '已加入家庭' }),
  rejectInvite: post('/tallora/family/reject-invite', { query: ['inviteCode'], toast: '已拒绝邀请' }),
  getPendingInvites: get('/tallora/family/pending-invites', { query: ['familyId'] }),
  getMyPendingInvites: get('/tallora/family/my-pending-invites'),
  getFamilyMembers: get('/tallora/family/members', { query: ['familyId'] }),
  getFamilyMemberInfo: get('/tallora/family/member-info', { query: ['familyId', 'userId'] }),
  updateMemberRole: put('/tallora/family/member-role', {
    query: ['familyId', 'userId', 'role'],
    toast: '角色已更新',
    outcome: false,
  }),
  removeFamilyMember: del('/tallora/family/member', { query: ['familyId', 'userId'], toast: '已移除成员' }),
  leaveFamily: post('/tallora/family/leave', { query: ['familyId'], toast: '已退出家庭' }),
  getMemberCount: get('/tallora/family/member-count', { query: ['familyId'] }),
  /** All invites of the family, answered ones too. */
  getInviteList: get('/tallora/family/invites', { query: ['familyId'] }),
  getFamilyStats: get('/tallora/family/stats', { query: ['familyId'] }),
  getInviteByCode: get('/tallora/family/invite', { query: ['inviteCode'] }),
  refreshInviteCode: post('/tallora/family/generate-invite-code', { query: ['familyId'] }),
  /** `memberId` is the id of the membership, not the user's. */
  removeMember: del('/tallora/family/remove-member', { query: ['familyId', 'memberId'] }),
})

export default FamilyApi
