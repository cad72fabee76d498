type Method = (params: never) => unknown

/** The handlers of one family: each method of its contract record, answering now or later. */
export type Handlers<Family> = {
  [M in keyof Family]: Family[M] extends (params: infer P) => infer R ? (params: P) => R | Promise<R> : never
}

/** The method table while it is used: names from outside, params unchecked. */
export type HandlerTable = ReadonlyMap<string, (params: never) => unknown>

/** Joins the families into the one method table. */
export const mergeHandlers = (...families: object[]): HandlerTable => {
  const table = new Map<string, Method>()
  for (const family of families) {
    for (const [name, handler] of Object.entries(family)) {
      if (table.has(name)) throw new Error(`method defined twice: ${name}`)
      table.set(name, handler as Method)
    }
  }
  return table
}
