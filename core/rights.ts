import { fieldsOf } from './value'

/** Whether the reader may change and delete a record: the server says of others' as what he sees it. */
export const isOwn = (record: unknown) => !fieldsOf(record).sharedAs
/** Whether he may do what is open to all who belong to its group, tick a task say. */
export const mayHelp = (record: unknown) => fieldsOf(record).sharedAs !== 'reader'
