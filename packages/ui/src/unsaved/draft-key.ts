import type { EngineClient } from '@pelmoria/contract'

/** How the keys of each PC's conversations begin. By `call`, which the copies of a client share. */
const starts = new WeakMap<EngineClient['call'], string>()
let count = 0

/** The conversations of another PC then have the same keys in every run, and after it was paired anew. */
export const nameOtherPc = ({ call }: EngineClient, pcId: string): void => void starts.set(call, `pc-${pcId}`)

/** Whether the key is the same in every run. */
export const isLasting = (key: string): boolean => /^(0|pc-[^:]+):/.test(key)

/** Where the cards of this window keep what is begun on them. It never lasts, since it may be a secret. */
export const cardPlaceOf = (approvalId: string): string => `card:${approvalId}`

/**
 * The key of a conversation's unsent words and files. One window may show several PCs, each through its own client,
 * and what was meant for one must never go to another.
 */
export const draftKeyOf = ({ call }: EngineClient, conversation: string): string => {
  if (call === globalThis.window?.pelmoria?.call) return `0:${conversation}`
  if (!starts.has(call)) starts.set(call, String(++count))
  return `${starts.get(call)}:${conversation}`
}
