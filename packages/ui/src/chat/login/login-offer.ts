import type { AccountView } from '@pelmoria/contract'
import type { ChatState } from '../chat-state'

/** "needed": only a new login helps. "optional": a limited login will work again by itself. */
type LoginOffer = 'needed' | 'optional'

const isUsable = ({ status }: AccountView) => status === 'active' || status === 'standby'

/** Offers a login when the conversation cannot continue because no login works. */
export const loginOffer = ({ messages, accounts, phase, activity }: ChatState): LoginOffer | null => {
  const kind = messages.findLast(({ meta }) => !meta?.queued)?.meta?.kind
  const needed = kind === 'needs-check' && phase === 'idle'
  // Any activity after the wait means that the agent works again.
  const waits = kind === 'all-limited' && phase === 'running' && activity === null
  if (accounts.some(isUsable)) return null
  return needed ? 'needed' : waits ? 'optional' : null
}
