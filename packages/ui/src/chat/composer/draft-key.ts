import type { EngineClient } from '@pelmoria/contract'

const numbers = new WeakMap<EngineClient, number>()
let count = 0

/**
 * The key of a conversation's unsent words and files. One window may show several PCs, each through its own client,
 * and what was meant for one must never go to another.
 */
export const draftKeyOf = (client: EngineClient, conversation: string): string => {
  if (!numbers.has(client)) numbers.set(client, ++count)
  return `${numbers.get(client)}:${conversation}`
}
