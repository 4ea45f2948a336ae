/*
 * Shows the user's level and points, and earns or takes points once the server agrees. The
 * device's copy is loaded at the start and carried over to today. `earnXP` and `loseXP` go through
 * `change`, one after another: work out the result, ask the server, then apply and store it. The
 * reactive object is changed in place throughout, since the refs handed out are tied to it.
 */
import { defineStore } from 'pinia'
import { computed, reactive, toRefs, watch } from 'vue'
import {
  type Experience,
  gainXp,
  loseXp,
  MAX_DAILY_XP,
  normalizeExperience,
  onDay,
  XP_GAIN_COMPLETE,
  XP_LOSS_OVERDUE,
  XP_PER_LEVEL,
} from '#core/experience'
import type { Envelope } from '#core/value'
import { isOk } from '#core/value'
import { UserExperienceApi } from '@/marlo/api/tallora/user'
import { callsInTurn } from '@/marlo/helper/in-turn'
import { today } from '@/marlo/helper/today'
import { lastUser, signedInUser } from '@/marlo/session/session'
import { toast } from '@/phone/feedback'
import { getStorageSync, setStorageSync } from './storage'

const storageKey = 'tallora_experience'

/** The user's level and points. The server decides whether a point counts; the device keeps a copy. */
export const useExperienceStore = defineStore('experience', () => {
  const experience = reactive(normalizeExperience())
  /** A page may still ask for points when someone else has signed in: they aren't his. */
  const options = { owner: lastUser() ?? null }

  const xpPercent = computed(() => Math.min((experience.xp / XP_PER_LEVEL) * 100, 100))
  const levelLabel = computed(() => `Lv.${experience.level}`)
  const xpToNextLevel = computed(() => XP_PER_LEVEL - experience.xp)
  const canEarnDailyXp = computed(() => experience.dailyXpEarned < MAX_DAILY_XP)
  const remainingDailyXp = computed(() => Math.max(MAX_DAILY_XP - experience.dailyXpEarned, 0))

  const getExperienceData = (): Experience => ({ ...experience })
  function loadFromStorage() {
    Object.assign(experience, normalizeExperience(getStorageSync(storageKey)))
  }
  function saveToStorage() {
    try {
      setStorageSync(storageKey, getExperienceData())
    } catch {} // a full device does without the copy
  }
  function setExperience(record: Partial<Experience>) {
    // A partial record is laid over the present values, so fields it lacks keep theirs;
    // normalizing comes after.
    Object.assign(experience, normalizeExperience({ ...experience, ...record }))
    saveToStorage()
  }
  const resetXP = () => setExperience(normalizeExperience())
  async function fetchFromServer() {
    const user = signedInUser()
    const reply = await UserExperienceApi.getExperience({ ...options, isKept: true })
    // who has signed out meanwhile leaves nothing on the device
    if (isOk(reply) && signedInUser() === user) setExperience(reply.data)
  }
  function checkAndResetDaily() {
    // Changes memory alone; the copy on the device follows with the next save.
    Object.assign(experience, onDay(experience, today.value))
  }

  /** Two at once could pass the day's limit, or zero. */
  const inTurn = callsInTurn()
  const change = (changed: () => Experience | undefined, ask: () => Promise<Envelope | false>) =>
    inTurn(async () => {
      // No request goes out when `changed` gives undefined, which means that nothing can be gained
      // or lost now.
      if (!changed()) return false
      const reply = await ask()
      if (!reply || !reply.data) return false
      // Taken before the change, so that the message comes only for a higher level.
      const { level } = experience
      // Worked out again, since the points or the day may have changed while the server was asked.
      // If nothing can change any more, the spread is empty and the values stay as they are.
      setExperience({ ...changed() })
      if (experience.level > level) toast(`升级啦！当前等级 ${levelLabel.value}`, { icon: 'success', duration: 2000 })
      return true
    })
  /** Answers whether the point counts. */
  const earnXP = () =>
    change(
      () => gainXp(experience, today.value),
      () => UserExperienceApi.addExperience({ points: XP_GAIN_COMPLETE, reason: '完成任务' }, options),
    )
  const loseXP = () =>
    change(
      () => loseXp(experience),
      () => UserExperienceApi.deductExperience({ points: XP_LOSS_OVERDUE, reason: '任务逾期' }, options),
    )

  loadFromStorage()
  // Must come after loading: the daily count in the copy may be from an earlier day, and loading
  // later would bring it back.
  watch(today, checkAndResetDaily, { immediate: true })

  return {
    ...toRefs(experience),
    xpPercent,
    levelLabel,
    xpToNextLevel,
    canEarnDailyXp,
    remainingDailyXp,
    earnXP,
    loseXP,
    setExperience,
    fetchFromServer,
    resetXP,
    checkAndResetDaily,
    getExperienceData,
    loadFromStorage,
    saveToStorage,
  }
})

export default useExperienceStore
