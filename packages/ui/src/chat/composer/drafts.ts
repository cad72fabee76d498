import type { EngineClient } from '@pelmoria/contract'
import { typeOver, useOutsideState } from '../../kit'
import { draftKeyOf, isLasting, storeText } from '../../unsaved'

const texts = new Map<string, string>()
const listeners = new Set<() => void>()
/** The latest beginning of each conversation, which goes when it was left as it is; `own` stood there before. */
const starts = new Map<string, { own: string; text: string }>()

const subscribe = (changed: () => void) => {
  listeners.add(changed)
  return () => {
    listeners.delete(changed)
  }
}

/** Words outlast a restart, which an update may bring while they are written. Sub-agents and side questions do not. */
const storage = (key: string): Storage | undefined =>
  isLasting(key) && !/^[^:]+:(subagent|side):/.test(key) ? globalThis.window?.localStorage : undefined
const placeOf = (key: string) => `pelmoria.draft.${key}`

/** Messages that have left and may not have arrived, which takes minutes over a lost line. */
const leaving = new Set<{ key: string; text: string }>()

const store = (key: string) => {
  const sent = [...leaving].filter((message) => message.key === key)
  const words = [...sent.map(({ text }) => text), drafts.get(key)]
  if (storage(key)) storeText(placeOf(key), joinWords(words))
}

/** The unsent words of each conversation. */
export const drafts = {
  get: (key: string) => texts.get(key) ?? storage(key)?.getItem(placeOf(key)) ?? '',

  set(key: string, text: string) {
    texts.set(key, text)
    store(key)
    for (const changed of listeners) changed()
  },

  /** Empties the message box. A restart brings the words back there until the returned function is called. */
  take(key: string): () => void {
    const message = { key, text: drafts.get(key) }
    leaving.add(message)
    drafts.set(key, '')
    return () => {
      leaving.delete(message)
      store(key)
    }
  },

  /** Writes words into the message box in place of the draft, or with `keep` below it. */
  insert(key: string, words: string, keep: boolean | undefined, box: HTMLTextAreaElement | null) {
    const written = drafts.get(key).trimEnd()
    const text = keep && written ? `${written}\n${words}` : words
    if (!typeOver(box, text)) drafts.set(key, text)
  },

  /** Begins a message with these words, below what the person has written. */
  start(key: string, words: string) {
    const written = drafts.get(key)
    if (written.includes(words)) return // it has begun already
    const last = starts.get(key)
    const own = last?.text === written ? last.own : written.trimEnd()
    const text = own ? `${own}\n\n${words}` : words
    starts.set(key, { own, text })
    drafts.set(key, text)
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

export const useDraft = (key: string) => useOutsideState(subscribe, () => drafts.get(key))
