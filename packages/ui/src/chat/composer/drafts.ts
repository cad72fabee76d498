import type { EngineClient } from '@pelmoria/contract'
import { useSyncExternalStore } from 'react'
import { draftKeyOf } from './draft-key'

const texts = new Map<string, string>()
const listeners = new Set<() => void>()

const subscribe = (changed: () => void) => {
  listeners.add(changed)
  return () => {
    listeners.delete(changed)
  }
}

/** The unsent words of each conversation, kept until the page is loaded anew. */
export const drafts = {
  get: (key: string) => texts.get(key) ?? '',

  set(key: string, text: string) {
    if (text) texts.set(key, text)
    else texts.delete(key)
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
