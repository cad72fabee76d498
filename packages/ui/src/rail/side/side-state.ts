import type { SideItem } from '@pelmoria/contract'

export interface SideState {
  /** In the order of asking. */
  items: SideItem[]
  /** Whether the conversation has anything to ask about; null until that is known. */
  ready: boolean | null
  /** The PC's version is too old to offer side questions to this page. */
  oldPc: boolean
  error: string | null
}

export const NOTHING_ASKED: SideState = { items: [], ready: null, oldPc: false, error: null }

/** Adds the question that was just asked, unless its event or that of its answer came first. */
export const withAsked = (state: SideState, item: SideItem): SideState =>
  state.items.some(({ id }) => id === item.id) ? state : withItem(state, item)

export const withItem = (state: SideState, item: SideItem): SideState => {
  const at = state.items.findIndex(({ id }) => id === item.id)
  return { ...state, items: at < 0 ? [...state.items, item] : state.items.with(at, item) }
}

export const withProblem = (state: SideState, problem: unknown): SideState => {
  const { code, message } = problem as { code?: unknown; message?: unknown }
  return code === 'pc_only' ? { ...state, oldPc: true } : { ...state, error: String(message || problem) }
}

export const isAnswering = ({ items }: SideState): boolean =>
  items.some(({ status }) => status === 'answering')

export const mayAsk = (state: SideState, text: string): boolean =>
  state.ready === true && !state.oldPc && !isAnswering(state) && text.trim() !== ''
