import type { AccountView } from '@pelmoria/contract'
import type { ChatState } from '../chat-state'

/** "needed": only a new login helps. "optional": a limited one can be used again by itself. */
type LoginOffer = 'needed' | 'optional'

const usable = ({ status }: AccountView) => status === 'active' || status === 'standby'

/** Offers a sign-in where the conversation has come to a standstill for want of a login that works. */
export const loginOffer = ({ messages, accounts, phase, activity }: ChatState): LoginOffer | null => {
  const kind = messages.findLast(({ meta }) => !meta?.queued)?.meta?.kind
  const needed = kind === 'needs-check' && phase === 'idle'
  // After the wait the agent shows by what it does that it is at work again.
  const waits = kind === 'all-limited' && phase === 'running' && activity === null
  if (accounts.some(usable)) return null
  return needed ? 'needed' : waits ? 'optional' : null
}
