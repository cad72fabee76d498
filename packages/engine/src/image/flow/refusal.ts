/** The other side has answered a request, but with a failure or with something that cannot be used. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly status?: number,
  ) {
    super(message)
  }

  /** The same request may succeed later. */
  get isTemporary(): boolean {
    return this.status !== undefined && (this.status >= 500 || this.status === 408 || this.status === 429)
  }
}
