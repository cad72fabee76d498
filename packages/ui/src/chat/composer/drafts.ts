import type { EngineClient } from '@pelmoria/contract'
import { useSyncExternalStore } from 'react'
import { draftKeyOf, OWN } from './draft-key'

const texts = new Map<string, string>()
const listeners = new Set<() => void>()

const subscribe = (changed: () => void) => {
  listeners.add(changed)
  return () => {
    listeners.delete(changed)
  }
}

/** Words for this PC outlast a restart, which an update may bring while they are written. Sub-agents do not. */
const storage = (key: string): Storage | undefined =>
  key.startsWith(OWN) && !key.startsWith(`${OWN}subagent:`) ? globalThis.window?.localStorage : undefined
const placeOf = (key: string) => `pelmoria.draft.${key}`

/** The unsent words of each conversation. */
export const drafts = {
  get: (key: string) => texts.get(key) ?? storage(key)?.getItem(placeOf(key)) ?? '',

  set(key: string, text: string) {
    texts.set(key, text)
    try {
      if (text) storage(key)?.setItem(placeOf(key), text)
      else storage(key)?.removeItem(placeOf(key))
    } catch {
      // A full storage: the words live as long as the page.
    }
    for (const changed of listeners) changed()
  },

  /** Writes words in place of the draft, or with `keep` below it. */
  insert(key: string, words: string, keep = false) {
    const written = drafts.get(key).trimEnd()
    drafts.set(key, keep && written ? `${written}\n${words}` : words)
  },

  /** Puts words that were already sent back in front of what is written now. */
  giveBack(key: string, words: readonly string[]) {
    drafts.set(key, joinWords([...words, drafts.get(key)]))
  },
}

/** Seeds the composer of a conversation that is about to be opened. */
export const leaveDraft = (client: EngineClient, conversation: string, text: string) =>
  drafts.set(draftKeyOf(client, conversation), text)

const joinWords = (words: readonly string[]) => words.filter((text) => text.trim()).join('\n\n')

export const useDraft = (key: string) => useSyncExternalStore(subscribe, () => drafts.get(key))
