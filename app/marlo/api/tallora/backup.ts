import { get, post, productApi } from '../table'

export const BackupApi = productApi({
  /** What belongs to a backup, with what people call it, in the order in which it comes back. */
  getKinds: get('/tallora/backup/kinds', { loading: false }),
  /** The user's newest of a kind or, with an id, those before it. */
  getRecords: get('/tallora/backup/list', { query: ['dataType', 'before?'], loading: false }),
  /** The user's own address of a picture, or the reason why he can't have it any more. */
  takeFile: post('/tallora/backup/file', { body: ['address'], loading: false, outcome: false }),
  /**
   * Brings back those of the records that are gone and, with `isOver`, those that were changed since. Answers which differ,
   * which were refused, and which lack a picture or recording. `account` is named where the backup is another one's.
   */
  restoreRecords: post('/tallora/backup/restore', {
    body: ['dataType', 'records', 'account?', 'isOver?'],
    loading: false,
  }),
})

export default BackupApi
