/** A "no" that the user reads. On the server it undoes what the request had written, unless `keep` says that this is to stay. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly code = 400,
    readonly keep = false,
    readonly data: object | null = null,
  ) {
    super(message)
  }
}

export function refuse(message: string, code?: number): never {
  throw new Refusal(message, code)
}
