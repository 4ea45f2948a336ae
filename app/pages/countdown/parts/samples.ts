/*
 * Builds a countdown store on sample records made for today, giving the general list and its
 * changes the names used for countdowns.
 */
import { reactive } from 'vue'
import { normalizeCountdown, sampleCountdowns } from '#core/countdown'
import { today } from '@/marlo/helper/today'
import { sampleRecords } from '@/marlo/store/samples'

export function sampleStore() {
  const { list, create, update, remove } = sampleRecords(sampleCountdowns(today.value), normalizeCountdown)
  return reactive({ countdownList: list, createCountdown: create, updateCountdown: update, deleteCountdown: remove })
}
