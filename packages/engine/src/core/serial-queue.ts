/** Runs the tasks of each key one after the other. */
export class SerialQueue {
  private readonly tails = new Map<string, Promise<unknown>>()

  run<Result>(key: string, work: () => Result | Promise<Result>): Promise<Result> {
    const result = (this.tails.get(key) ?? Promise.resolve()).then(work)
    const forget = () => this.tails.get(key) === tail && this.tails.delete(key)
    const tail: Promise<unknown> = result.then(forget, forget)
    this.tails.set(key, tail)
    return result
  }
}
