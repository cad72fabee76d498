import type { EngineClient } from '@pelmoria/contract'

/** The prefix of the conversation keys of each PC, by the client's `call`, which all copies of a client share. */
const starts = new WeakMap<EngineClient['call'], string>()
let count = 0

/** Gives the conversations of another PC the same keys in every run, also after it was paired again. */
export const nameOtherPc = ({ call }: EngineClient, pcId: string): void => void starts.set(call, `pc-${pcId}`)

/** Whether the key is the same in every run. What is written to sub-agents and side questions ends with the page. */
export const isLasting = (key: string): boolean => /^(0|pc-[^:]+):(?!subagent:|side:)/.test(key)

/** Where this window keeps what is begun on an approval card. It is never stored on disk, since it may be a secret. */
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
