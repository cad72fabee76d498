import { useSyncExternalStore } from 'react'
import { Listeners } from '../kit'
import type { EditorContext, NotedElement, WaitingElement } from './picked-element'

const KEPT_MAX = 12
const NONE: readonly WaitingElement[] = []

/** All tables are keyed by session. */
interface State {
  bySession: Record<string, readonly WaitingElement[] | undefined>
  context: Record<string, { key: string; ctx: EditorContext } | undefined>
  /** For each conversation, the key of the editor context that the person has removed from messages. */
  dismissed: Record<string, string | undefined>
}

let state: State = { bySession: {}, context: {}, dismissed: {} }
let lastId = 0
const listeners = new Listeners()

const set = <Table extends keyof State>(table: Table, key: string, value: State[Table][string]) => {
  if (state[table][key] === value) return
  state = { ...state, [table]: { ...state[table], [key]: value } }
  listeners.notify()
}

const setPicked = (key: string, elements: readonly WaitingElement[]) =>
  set('bySession', key, elements.length > 0 ? elements.slice(-KEPT_MAX) : undefined)

const contextKey = ({ deck, slide, elements }: EditorContext) =>
  JSON.stringify([deck, slide, elements.map(({ at }) => at)])

export const pickedOf = ({ bySession }: State, key: string | null) => (key && bySession[key]) || NONE

export const editorContextOf = ({ context, dismissed }: State, key: string | null): EditorContext | null =>
  key && context[key] && context[key].key !== dismissed[key] ? context[key].ctx : null

/** The picked elements and the editor's context for each conversation's next message. Lost when the page reloads. */
export const pickStore = {
  state: () => state,

  add(key: string, element: NotedElement) {
    setPicked(key, [...pickedOf(state, key), { ...element, id: `a${++lastId}` }])
  },

  remove(key: string, id: string) {
    const others = pickedOf(state, key).filter((element) => element.id !== id)
    setPicked(key, others)
  },

  take(key: string) {
    const elements = pickedOf(state, key)
    setPicked(key, NONE)
    return elements
  },

  /** Restores elements that could not be sent, in front of those picked since. */
  restore(key: string, elements: readonly WaitingElement[]) {
    setPicked(key, [...elements, ...pickedOf(state, key)])
  },

  setContext(key: string, ctx: EditorContext | null) {
    const next = ctx ? { key: contextKey(ctx), ctx } : undefined
    if (next?.key === state.context[key]?.key) return
    set('context', key, next)
    set('dismissed', key, undefined)
  },

  /** Leaves the editor's context out of messages until it changes. */
  dropContext(key: string) {
    set('dismissed', key, state.context[key]?.key)
  },
}

export const useAttachments = <Part>(select: (state: State) => Part): Part => {
  const read = () => select(state)
  return useSyncExternalStore(listeners.subscribe, read, read)
}
