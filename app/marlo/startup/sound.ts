import { mergeReminderConfig } from '#core/setting'
import { taskTicked } from '@/marlo/seams'
import { readProfileSettings } from '@/marlo/service/profile-settings'
import { ring } from '@/phone/tones'

/** What is done sounds as the user has chosen it. */
export default () =>
  void taskTicked.join(() => ring(mergeReminderConfig(readProfileSettings().reminderConfig).completionSound))
