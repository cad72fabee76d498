/*
 * Lists a conversation's sub-agents as `SubRow`s, each with its status mark.
 */
import type { SessionView, SubagentView } from '@pelmoria/contract'
import { UI } from '../texts'
import { SubagentMark } from './status'
import { SubRow } from './sub-row'

type Props = {
  session: SessionView
  list: readonly SubagentView[]
  /** The id of the sub-agent on screen. */
  currentId?: string
  onOpen: (id: string) => void
}

/** The sub-agents of a conversation. */
export const SubagentRows = ({ session, list, currentId, onOpen }: Props) => {
  // Serves both as the list's label and as the title of a sub-agent that has none. In the tooltip,
  // `filter(Boolean)` drops a missing `agentType`, so "Tests" stays "Tests" instead of ending in a
  // separator.
  const name = UI.subagentOf(session.title)
  return (
    <ul aria-label={name}>
      {list.map(({ id, title, agentType, status }) => (
        <li key={id}>
          <SubRow
            title={title || name}
            hint={[title || name, agentType].filter(Boolean).join(' · ')}
            current={id === currentId}
            onOpen={() => onOpen(id)}
          >
            <SubagentMark status={status} />
          </SubRow>
        </li>
      ))}
    </ul>
  )
}
