import { ArrowRightIcon, Button } from '../../kit'
import type { ChatState } from '../chat-state'
import { drafts } from '../composer/drafts'
import { loginOffer } from './login-offer'
import { ACCOUNT_COPY } from './texts'

type Props = { state: ChatState; draftKey: string; onOpenAccounts: () => void }

/** A button that opens the accounts in the settings. Shown only when no login works. */
export const LoginLink = ({ state, draftKey, onOpenAccounts }: Props) => {
  const offer = loginOffer(state)
  if (!offer) return null

  const open = () => {
    // A turn that waits ("optional") continues by itself. With "needed" it never began, so its text is put back for the
    // person to send again.
    const unanswered = state.messages.findLast(({ role }) => role === 'user')
    if (offer === 'needed' && unanswered && !drafts.get(draftKey)) drafts.restore(draftKey, [unanswered.text])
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
