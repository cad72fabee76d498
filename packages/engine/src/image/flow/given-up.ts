/** Nobody waits any more for another PC, which is told to stop. */
export class GivenUp extends Error {
  constructor(
    message: string,
    /** It may have to pay for the work all the same. */
    readonly hasBegun: boolean,
  ) {
    super(message)
  }
}
