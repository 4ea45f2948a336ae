// What automation rules can do: each feature declares its actions in its own module.
import { readAll, type Shape, type Values } from './fields'
import type { Owner } from './owner'

/** What set a rule off: 'task_completed' say, and which task it was, where the device told. */
export interface Trigger {
  type: string
  taskId: number
  /** The record, where it wasn't a task. */
  recordId: number
}
export const actions = new Map<
  string,
  { settings: Shape; run(user: Owner, config: unknown, trigger: Trigger): unknown }
>()

/**
 * Declares an action under the name that rules have for it, with the settings that a rule gives it. It is also told
 * what set the rule off. One that may be long writes nothing yet and gives back the steps that do it (see a call's
 * `steps`). One that brings about what other rules wait for gives that back, as a trigger.
 */
export function action<const S extends Shape>(
  name: string,
  settings: S,
  run: (user: Owner, config: Values<S>, trigger: Trigger) => unknown,
) {
  actions.set(name, {
    settings,
    run: (user, config, trigger) => run(user, readAll(settings, config, user.zone), trigger),
  })
}
