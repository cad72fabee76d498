import type { SessionView } from '@pelmoria/contract'
import { useState } from 'react'
import { arrival, PlusIcon, useArrivals } from '../kit'
import { UI } from '../texts'
import { ConversationRow } from './conversation-row'
import { Row, RowMain } from './row'
import { sessionOrder, shownSessions } from './session-order'

type Props = {
  /** Undefined until something is known of them. */
  sessions?: readonly SessionView[]
  /** The key of the conversation on screen. */
  currentKey?: string
  onOpen: (session: SessionView) => void
  onRemove: (session: SessionView) => void
  onCreate: () => void
}

/** A project's conversations: those that matter now, or all of them. */
export const ConversationList = ({ sessions, currentKey, onOpen, onRemove, onCreate }: Props) => {
  const [all, setAll] = useState(false)
  const ordered = sessionOrder(sessions ?? [])
  const few = shownSessions(ordered, currentKey)
  const hidden = ordered.length - few.length
  const shown = all ? ordered : few
  const step = useArrivals(
    ordered.map(({ key }) => key),
    { loaded: sessions !== undefined },
  )
  return (
    <ul className="pb-1">
      {shown.map((session) => (
        <li key={session.key} {...arrival(step(session.key))}>
          <ConversationRow
            session={session}
            current={session.key === currentKey}
            onOpen={() => onOpen(session)}
            onRemove={() => onRemove(session)}
          />
        </li>
      ))}
      {hidden > 0 && (
        <li>
          <Row>
            <RowMain onClick={() => setAll(!all)} className="pl-8.5 text-muted-foreground">
              {all ? UI.fewerSessions : UI.moreSessions(hidden)}
            </RowMain>
          </Row>
        </li>
      )}
      <li>
        <Row>
          <RowMain onClick={onCreate} className="pl-3 text-muted-foreground">
            <PlusIcon size={14} />
            {UI.newSession}
          </RowMain>
        </Row>
      </li>
    </ul>
  )
}
