import { post, productApi } from '../table'

export const BackupApi = productApi({
  /** Brings back those of the records that are gone; answers how many these were. */
  restoreRecords: post('/tallora/backup/restore', { body: ['dataType', 'records'], loading: false }),
})

export default BackupApi
