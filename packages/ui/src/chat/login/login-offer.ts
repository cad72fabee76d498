import type { AccountView, ChatMessage } from '@pelmoria/contract'
import type { ChatState } from '../chat-state'

export interface LoginOffer {
  /** The system's message that no login can be used. */
  notice: ChatMessage
  /** Only a new login helps, while a limited one can be used again by itself. */
  needed: boolean
}

const usable = ({ status }: AccountView) => status === 'active' || status === 'standby'

/** Offers a sign-in where the conversation has come to a standstill for want of a login that works. */
export const loginOffer = ({ messages, accounts, phase, activity }: ChatState): LoginOffer | null => {
  const notice = messages.findLast(({ meta }) => !meta?.queued)
  const kind = notice?.meta?.kind
  const needed = kind === 'needs-check' && phase === 'idle'
  // After the wait the agent shows by what it does that it is at work again.
  const waits = kind === 'all-limited' && phase === 'running' && activity === null
  return notice && (needed || waits) && !accounts.some(usable) ? { notice, needed } : null
}
