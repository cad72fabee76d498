import type { EngineClient } from '@pelmoria/contract'
import { useRef, useState } from 'react'
import { Button, Notice } from '../../kit'
import { CardFrame } from '../approvals/card-frame'
import type { ChatState } from '../chat-state'
import { drafts } from '../composer/drafts'
import { loginOffer } from './login-offer'
import { ACCOUNT_COPY } from './texts'

type Props = { client: EngineClient; state: ChatState; draftKey: string }

/** Lets the person sign in where no login works; nothing anywhere else. */
export const LoginCard = ({ client, state, draftKey }: Props) => {
  const offer = loginOffer(state)
  /** The notice after which a login was added. */
  const [settled, setSettled] = useState<string | null>(null)
  if (!offer || offer.notice.id === settled) return null

  const added = () => {
    setSettled(offer.notice.id)
    // A turn that waits goes on by itself. One that failed was never begun: the person sends its words again.
    const unanswered = state.messages.findLast(({ role }) => role === 'user')
    if (offer.needed && unanswered) drafts.giveBack(draftKey, [unanswered.text])
  }
  const { loginName, loginWhy, title, lead } = ACCOUNT_COPY
  const name = offer.needed ? loginName : title
  return (
    <CardFrame label={name}>
      <h3 className="text-lg font-semibold">{name}</h3>
      <p>{offer.needed ? loginWhy : lead}</p>
      <AddAccount client={client} onAdded={added} />
    </CardFrame>
  )
}

const AddAccount = ({ client, onAdded }: Pick<Props, 'client'> & { onAdded: () => void }) => {
  const [{ adding, problem }, setState] = useState({ adding: false, problem: '' })
  const latest = useRef(0)

  // Can be pressed again meanwhile: nobody tells when the person closes the browser's page.
  const add = async () => {
    const attempt = ++latest.current
    setState({ adding: true, problem: '' })
    try {
      await client.call('accounts.add', {})
      onAdded()
    } catch (error) {
      const problem = ACCOUNT_COPY.addFailed((error as Error).message)
      if (attempt === latest.current) setState({ adding: false, problem })
    }
  }

  return (
    <div className="flex flex-wrap items-center gap-3">
      <Button variant="primary" size="lg" onClick={add}>
        {ACCOUNT_COPY.add}
      </Button>
      {adding && <Notice tone="waiting">{ACCOUNT_COPY.adding}</Notice>}
      {problem && <Notice tone="failed">{problem}</Notice>}
    </div>
  )
}
