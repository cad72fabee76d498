import type { ChatMessage, EngineClient } from '@pelmoria/contract'
import { Listeners, typeOver, useOutsideState } from '../../kit'
import { draftKeyOf, keptState } from '../../unsaved'

/** The draft of each conversation, as this window shows it. What another window stores for it is never shown here. */
const texts = new Map<string, string>()
const listeners = new Listeners()
/**
 * The latest text that `prefill` has set in each conversation; `own` is what the person had written before. If the
 * person has left the text unchanged, the next `prefill` replaces it.
 */
const prefills = new Map<string, { own: string; text: string }>()

/** The stored text, with which the next window fills the message box. */
const storedText = (key: string) => keptState(`${key}:text`, '')

interface SentMessage {
  text: string
  /** The time of the newest message that was known when this one was sent. */
  after: number
}

/** Messages that were sent but may not have arrived. Over a lost connection it takes minutes to know. */
const unconfirmed = new Set<SentMessage & { key: string }>()

const storedSent = (key: string) => keptState<SentMessage[]>(`${key}:sent`, [])
/** What an earlier page has left unconfirmed. Its text is back in the draft. */
const restored = new Map<string, SentMessage[]>()
const restoredOf = (key: string): SentMessage[] => {
  const messages = restored.get(key) ?? storedSent(key).get()
  restored.set(key, messages)
  return messages
}

/** Stores the draft together with the unconfirmed messages, so that a restart puts them all back. */
const store = (key: string) => {
  const sent = [...unconfirmed]
    .filter((message) => message.key === key)
    .map(({ text, after }) => ({ text, after }))
  storedSent(key).set([...restoredOf(key), ...sent])
  storedText(key).set(joinParagraphs([...sent.map(({ text }) => text), drafts.get(key)]))
}

/** The unsent text of each conversation. */
export const drafts = {
  get: (key: string) => texts.get(key) ?? storedText(key).get(),

  set(key: string, text: string) {
    texts.set(key, text)
    store(key)
    listeners.notify()
  },

  /**
   * Empties the message box. Until the returned function is called, a restart puts the text back. `messages` are those
   * of the conversation.
   */
  clearForSending(key: string, messages: readonly ChatMessage[] = []): () => void {
    const message = { key, text: drafts.get(key), after: messages.at(-1)?.ts ?? 0 }
    unconfirmed.add(message)
    drafts.set(key, '')
    return () => {
      unconfirmed.delete(message)
      store(key)
    }
  },

  /**
   * Removes what a restart has put back although it is among the conversation's messages: only its confirmation was
   * lost. Returns whether there was any.
   */
  removeArrived(key: string, messages: readonly ChatMessage[]): boolean {
    const sent = restoredOf(key)
    if (sent.length === 0) return false
    restored.set(key, [])
    const before = drafts.get(key)
    let text = before
    for (const { text: words, after } of sent) {
      const hasArrived = messages.some(
        ({ role, ts, text: said }) => role === 'user' && ts > after && said.startsWith(words.trim()),
      )
      if (hasArrived && text.startsWith(words)) text = text.slice(words.length).replace(/^\n\n/, '')
    }
    drafts.set(key, text)
    return text !== before
  },

  /** Writes text into the message box: in place of the draft, or with `keep` below it. */
  insert(key: string, words: string, keep: boolean | undefined, box: HTMLTextAreaElement | null) {
    const written = drafts.get(key).trimEnd()
    const text = keep && written ? `${written}\n${words}` : words
    if (!typeOver(box, text)) drafts.set(key, text)
  },

  /** Adds this text below what the person has written. It replaces the last such text if nothing was changed since. */
  prefill(key: string, words: string) {
    const written = drafts.get(key)
    if (written.includes(words)) return // it is there already
    const last = prefills.get(key)
    const own = last?.text === written ? last.own : written.trimEnd()
    const text = own ? `${own}\n\n${words}` : words
    prefills.set(key, { own, text })
    drafts.set(key, text)
  },

  /** Puts messages back before the draft: those that were not sent, not read or not answered. */
  restore(key: string, words: readonly string[]) {
    drafts.set(key, joinParagraphs([...words, drafts.get(key)]))
  },
}

/** Sets the first draft of a conversation that is about to be opened. */
export const setFirstDraft = (client: EngineClient, conversation: string, text: string) =>
  drafts.set(draftKeyOf(client, conversation), text)

const joinParagraphs = (words: readonly string[]) => words.filter((text) => text.trim()).join('\n\n')

export const useDraft = (key: string) => useOutsideState(listeners.subscribe, () => drafts.get(key))
