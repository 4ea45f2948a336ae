/*
 * Reads and saves the user's settings. Theme and week start have routes of their own and travel in
 * the query, whereas resetPasscode sends its code in the body, which keeps it out of the URL.
 */
import { fields, get, productApi, put } from '../table'

export const SettingApi = productApi({
  getSetting: get('/tallora/setting/get', { loading: false }),
  updateSetting: put('/tallora/setting/update', { body: fields, toast: '设置已保存' }),
  resetPasscode: put('/tallora/setting/reset-passcode', { body: ['code'] }),
  updateTheme: put('/tallora/setting/theme', { query: ['theme'], toast: '主题已更新' }),
  updateWeekStart: put('/tallora/setting/week-start', { query: ['weekStart'], toast: '设置已保存' }),
})

export default SettingApi
