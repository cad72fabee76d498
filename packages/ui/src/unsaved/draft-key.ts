import type { EngineClient } from '@pelmoria/contract'

/** The key prefix of each PC. It is found by the client's `call`, which all copies of a client share. */
const keyPrefixes = new WeakMap<EngineClient['call'], string>()
let count = 0

/** Sets a key prefix for another PC that is the same in every run, also after a new pairing. */
export const setPcKeyPrefix = ({ call }: EngineClient, pcId: string): void =>
  void keyPrefixes.set(call, `pc-${pcId}`)

/** Whether work under this key is stored on disk. Messages to sub-agents and side questions end with the page. */
export const isLasting = (key: string): boolean => /^(0|pc-[^:]+):(?!subagent:|side:)/.test(key)

/** Whether the key is of a conversation on this PC. */
export const isThisPc = (key: string): boolean => key.startsWith('0:')

/**
 * The place in `keptWork` for an unfinished answer to an approval card. It is never written to disk, since it may be a
 * secret.
 */
export const cardPlaceOf = (approvalId: string): string => `card:${approvalId}`

/** The key prefix of the cards that an agent has made in a conversation. `conversation` is its `draftKeyOf`. */
export const uiCardsOf = (conversation: string): string => `ui-card:${conversation}`

/**
 * The key under which a conversation's unsent message is stored. It contains the PC, since a window may show several,
 * and a message must never go to the wrong one.
 */
export const draftKeyOf = ({ call }: EngineClient, conversation: string): string => {
  if (call === globalThis.window?.pelmoria?.call) return `0:${conversation}`
  if (!keyPrefixes.has(call)) keyPrefixes.set(call, String(++count))
  return `${keyPrefixes.get(call)}:${conversation}`
}
