import { ArrowRightIcon, Button } from '../../kit'
import type { ChatState } from '../chat-state'
import { drafts } from '../composer/drafts'
import { loginOffer } from './login-offer'
import { ACCOUNT_COPY } from './texts'

type Props = { state: ChatState; draftKey: string; onOpenAccounts: () => void }

/** Leads to the accounts in the settings where no login works; nothing anywhere else. */
export const LoginLink = ({ state, draftKey, onOpenAccounts }: Props) => {
  const offer = loginOffer(state)
  if (!offer) return null

  const open = () => {
    // A turn that waits goes on by itself. One that failed was never begun: the person sends its words again.
    const unanswered = state.messages.findLast(({ role }) => role === 'user')
    if (offer === 'needed' && unanswered && !drafts.get(draftKey))
      drafts.giveBack(draftKey, [unanswered.text])
    onOpenAccounts()
  }
  return (
    <div className="flex justify-center">
      <Button variant="outline" onClick={open}>
        {ACCOUNT_COPY.addInSettings}
        <ArrowRightIcon size={14} />
      </Button>
    </div>
  )
}
