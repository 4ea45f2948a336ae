/*
 * Stores task plans as templates, and makes a task from one when a device applies it: the body is
 * read into a template id and changes, and both are merged into what `tasks.create` gets.
 */
import { taskPlan } from '#core/task'
import { fieldsOf } from '#core/value'
import { Field, id } from '../fields'
import { records } from '../records'
import { routes } from '../routes'
import { giveOwnIds } from '../table'
import { tasks } from './task'

const templates = records('taskTemplate', taskPlan, {
  backup: '事项模板',
  most: 1000,
  search: { title: ['title'] },
  steps: [giveOwnIds('taskTemplate', 'subtasks')],
})

/** The template, and what is to be different about the new task. */
const application = new Field(
  'JSON',
  (value, zone) => ({ changes: tasks.sent.read(value, zone), templateId: id.read(fieldsOf(value).templateId, zone) }),
  { changes: {}, templateId: 0 },
)

export default routes('/tallora/task-template', templates.crud, {
  'POST /apply': {
    body: application,
    run: ({ user, body }) => {
      // The template's own creation time is left out, or it would be handed on to the new task.
      const { createTime: _made, ...template } = templates.get(user, body.templateId)
      // The changes are spread last, so a field they hold replaces the template's.
      return tasks.get(user, tasks.create(user, { ...template, ...body.changes }))
    },
  },
})
