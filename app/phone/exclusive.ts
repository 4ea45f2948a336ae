/**
 * Runs the job unless another window of the app runs one of the same name; then it answers nothing. Browsers offer the
 * lock on secure addresses only: elsewhere every window runs its own.
 */
export async function exclusive<T>(name: string, job: () => Promise<T>): Promise<T | undefined> {
  const locks = globalThis.navigator?.locks
  if (!locks) return job()
  return locks.request(name, { ifAvailable: true }, lock => (lock ? job() : undefined))
}
