import { post, productApi } from '../table'

export const BackupApi = productApi({
  /**
   * Brings back those of the records that are gone; answers how many these were, and which were refused. `account` is named
   * where the backup is another one's.
   */
  restoreRecords: post('/tallora/backup/restore', { body: ['dataType', 'records', 'account?'], loading: false }),
})

export default BackupApi
