import type { EngineMethods } from '@pelmoria/contract'

type Method = (params: never) => unknown

/** The handlers of one family: each method of its contract record, answering now or later. */
export type Handlers<Family> = {
  [M in keyof Family]: Family[M] extends (params: infer P) => infer R ? (params: P) => R | Promise<R> : never
}

/** Any family of engine methods. */
export type HandlerFamily = Partial<Handlers<EngineMethods>>

/** The method table while it is used: names from outside, params unchecked. */
export type HandlerTable = ReadonlyMap<string, Method>

/** Joins the families into the one method table. */
export const mergeHandlers = (families: readonly HandlerFamily[]): HandlerTable => {
  const table = new Map<string, Method>()
  for (const [name, handler] of families.flatMap((family) => Object.entries(family))) {
    if (table.has(name)) throw new Error(`method defined twice: ${name}`)
    table.set(name, handler as Method)
  }
  return table
}
