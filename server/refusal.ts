/** A "no" that the user reads. It undoes what the request had written, unless `keep` says that this is to stay. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly code = 400,
    readonly keep = false,
  ) {
    super(message)
  }
}

export const missing = '记录不存在或已删除'

export function refuse(message: string, code?: number): never {
  throw new Refusal(message, code)
}
