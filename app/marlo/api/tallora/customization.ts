/*
 * Groups three separate tables under one object, so a caller first picks the theme, layout or rule
 * part and then the call. Themes and rules follow one pattern: whole records go in the body for
 * create and update, and an id in the query picks the record to read or delete. The layout
 * differs, being read without an id and saved as a body of fields.
 */
import { del, fields, get, post, productApi, put } from '../table'

export const CustomizationApi = {
  customTheme: productApi({
    list: get('/tallora/custom-theme/list', { loading: '加载中...' }),
    get: get('/tallora/custom-theme/get', { query: ['id'], loading: false }),
    getDefault: get('/tallora/custom-theme/default', { loading: false }),
    create: post('/tallora/custom-theme/create', { body: fields, toast: '主题已创建' }),
    update: put('/tallora/custom-theme/update', { body: fields, toast: '主题已更新' }),
    delete: del('/tallora/custom-theme/delete', { query: ['id'], toast: '主题已删除' }),
    setDefault: put('/tallora/custom-theme/set-default', { query: ['id'], toast: '已设置为默认主题' }),
  }),
  dashboardLayout: productApi({
    get: get('/tallora/dashboard-layout/get', { loading: '加载布局中...' }),
    save: put('/tallora/dashboard-layout/save', { body: fields, toast: '布局已保存' }),
  }),
  automationRule: productApi({
    list: get('/tallora/automation-rule/list', { loading: false, silent: true }),
    get: get('/tallora/automation-rule/get', { query: ['id'], loading: false }),
    create: post('/tallora/automation-rule/create', { body: fields, toast: '规则已创建' }),
    update: put('/tallora/automation-rule/update', { body: fields, toast: '规则已更新' }),
    delete: del('/tallora/automation-rule/delete', { query: ['id'], toast: '规则已删除' }),
    setEnabled: put('/tallora/automation-rule/enable', {
      query: ['id', 'enabled'],
      // One route both enables and disables, so the text is worked out from the arguments of the
      // call. Only a strict `true` picks the enabled text, so callers should pass a real boolean.
      toast: ({ enabled }) => (enabled === true ? '规则已启用' : '规则已禁用'),
    }),
    trigger: post('/tallora/automation-rule/trigger', { body: fields }),
  }),
}

export default CustomizationApi
