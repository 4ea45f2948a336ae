// The first reminder that somebody makes on this device tells what it lacks to ring with the app closed.
import { reminderState } from '#core/profile'
import { mergeReminderConfig } from '#core/setting'
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'
import { askToNotify, tellHere } from '@/phone/notify'
import { readProfileSettings } from './profile-settings'
import { hearing, hearingText, listen } from './push'

const toldKey = 'tallora-reminder-explained'
const settings = '/pages/notification/settings'

export async function explainReminders() {
  if (getStorageSync(toldKey)) return
  const heard = hearing.value === 'heard' ? 'heard' : await listen()
  if (heard === 'offline' || getStorageSync(toldKey)) return // the next one tells
  setStorageSync(toldKey, true)
  const config = mergeReminderConfig(readProfileSettings().reminderConfig)
  const state = reminderState(config, heard)
  if (state === '已开启') return
  const allow = { text: '开启通知', take: () => askToNotify().then(listen) }
  tellHere({
    title: '应用关闭后',
    text: hearingText(config, heard),
    about: { id: 'first-reminder', page: settings },
    ...(state === '仅打开时' && heard === 'notAsked' && { offer: allow }),
  })
}
