/*
 * Reads and changes teams and their members. A team is named id where the call is about the team
 * itself, and teamId in the calls for stats, members and leaving. Joining needs neither, only an
 * invite code.
 */
import { del, fields, get, post, productApi, put } from '../table'

/**
 * Calls that change a single property, such as status or a member's role, send it in the query,
 * while creating and updating a team send fields in the body. updateMemberRole alone turns outcome
 * off. Removing a member needs both teamId and userId, but leaveTeam takes just the team, so the
 * user who leaves is not named in the call.
 */
export const TeamApi = productApi({
  createTeam: post('/tallora/team/create', { body: fields, toast: '创建成功' }),
  createTeamFromTemplate: post('/tallora/team/create-from-template', { body: fields, toast: '创建成功' }),
  updateTeam: put('/tallora/team/update', { body: fields, toast: '更新成功' }),
  deleteTeam: del('/tallora/team/delete?id=<id>', { toast: '删除成功' }),
  getTeam: get('/tallora/team/get?id=<id>'),
  getTeamPage: get('/tallora/team/page', { query: fields }),
  getTeamList: get('/tallora/team/list', { query: fields, loading: '加载中...' }),
  getTeamDetail: get('/tallora/team/detail?id=<id>'),
  getMyTeams: get('/tallora/team/my-teams'),
  getOwnedTeams: get('/tallora/team/owned-teams'),
  getTeamListByStatus: get('/tallora/team/list-by-status', { query: ['status'] }),
  getTeamListByPlanType: get('/tallora/team/list-by-plan', { query: ['planType'] }),
  updateTeamStatus: put('/tallora/team/status', { query: ['id', 'status'], toast: '状态更新成功' }),
  archiveTeam: put('/tallora/team/archive', { query: ['id'], toast: '归档成功' }),
  getTeamStats: get('/tallora/team/stats', { query: ['teamId'] }),
  getTeamMembers: get('/tallora/team/members', { query: ['teamId'] }),
  updateMemberRole: put('/tallora/team/member-role', { query: ['teamId', 'userId', 'role'], outcome: false }),
  removeMember: del('/tallora/team/member', { query: ['teamId', 'userId'] }),
  joinTeam: post('/tallora/team/join', { query: ['inviteCode'], toast: '已加入团队' }),
  leaveTeam: post('/tallora/team/leave', { query: ['teamId'] }),
})

export default TeamApi
