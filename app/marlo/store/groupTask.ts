import { defineStore } from 'pinia'
import type { Task } from '#core/task'
import { sharedRecords } from '@/marlo/offline/shared'

/** What families and teams have to do. One's own stand in the todo store, too; others' never come into that. */
export const useGroupTaskStore = defineStore('groupTask', () => sharedRecords<Task>('task'))
