import type { EngineMethods } from '@pelmoria/contract'

type Method = (params: never) => unknown

/** The handlers for one record of methods in the contract. Each may return its result or a promise. */
export type Handlers<Family> = {
  [M in keyof Family]: Family[M] extends (params: infer P) => infer R ? (params: P) => R | Promise<R> : never
}

/** Handlers for any engine methods. */
export type HandlerFamily = Partial<Handlers<EngineMethods>>

/** All handlers by method name. The names come from outside, and the params are not checked. */
export type HandlerTable = ReadonlyMap<string, Method>

/** Merges all handlers into one table. */
export const mergeHandlers = (families: readonly HandlerFamily[]): HandlerTable => {
  const table = new Map<string, Method>()
  for (const [name, handler] of families.flatMap((family) => Object.entries(family))) {
    if (table.has(name)) throw new Error(`method defined twice: ${name}`)
    table.set(name, handler as Method)
  }
  return table
}
