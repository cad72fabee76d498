import { isBusy, needsMe, type SessionView } from '@pelmoria/contract'
import { tooltip } from '../kit'
import { UI } from '../texts'
import { FoldRow } from './fold-row'
import { PhaseDot } from './status'
import { SubRow } from './sub-row'
import { ThreadRows } from './thread-rows'

type Props = {
  head: SessionView
  /** The earlier conversations that `head` continues. */
  list: readonly SessionView[]
  /** Returns those threads of a conversation that the sidebar shows. */
  threads: (key: string) => readonly SessionView[]
  currentKey?: string
  /** The conversation on screen or, if that is a thread, its coordinator. */
  currentTop?: string
  openedByHand: boolean
  onToggle: () => void
  onOpen: (session: SessionView) => void
}

/**
 * The earlier conversations that this one continues. They are folded unless the person opens them, or one of them or of
 * their threads is on screen, at work, failed or waiting for the person.
 */
export const HandoffRows = ({
  head,
  list,
  threads,
  currentKey,
  currentTop,
  openedByHand,
  onToggle,
  onOpen,
}: Props) => {
  if (list.length === 0) return null
  const staysVisible = (session: SessionView) =>
    session.key === currentTop || needsMe(session) || isBusy(session) || threads(session.key).length > 0
  const open = openedByHand || list.some(staysVisible)
  return (
    <fieldset aria-label={UI.handoffEarlierOf(head.title)}>
      <FoldRow
        open={open}
        {...tooltip(UI.handoffEarlierTitle, 'right')}
        onClick={onToggle}
        className="pl-6.5"
      >
        {UI.handoffEarlier(list.length)}
      </FoldRow>
      {open &&
        list.map((session) => (
          <div key={session.key}>
            <SubRow title={session.title} current={session.key === currentKey} onOpen={() => onOpen(session)}>
              <PhaseDot s={session} />
            </SubRow>
            <ThreadRows
              coordinator={session}
              list={threads(session.key)}
              currentKey={currentKey}
              onOpen={onOpen}
            />
          </div>
        ))}
    </fieldset>
  )
}
