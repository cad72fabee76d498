import type { EngineClient } from '@pelmoria/contract'

/** By `call`, which the copies of a client share. */
const numbers = new WeakMap<EngineClient['call'], number>()
let count = 0

/** With this begin the keys of this PC's own conversations, in every run. */
export const OWN = '0:'

/**
 * The key of a conversation's unsent words and files. One window may show several PCs, each through its own client,
 * and what was meant for one must never go to another.
 */
export const draftKeyOf = ({ call }: EngineClient, conversation: string): string => {
  if (call === globalThis.window?.pelmoria?.call) return `${OWN}${conversation}`
  if (!numbers.has(call)) numbers.set(call, ++count)
  return `${numbers.get(call)}:${conversation}`
}
