import type { SessionView } from '@pelmoria/contract'
import { TrashIcon } from '../kit'
import { UI } from '../texts'
import { Row, RowMain, RowTool } from './row'
import { PhaseDot } from './status'

type Props = { session: SessionView; current: boolean; onOpen: () => void; onRemove: () => void }

export const ConversationRow = ({ session, current, onOpen, onRemove }: Props) => (
  <Row>
    <RowMain current={current} title={session.title} onClick={onOpen} className="pl-8.5">
      <span className="flex-1 truncate">{session.title}</span>
      <PhaseDot s={session} />
    </RowMain>
    <RowTool label={UI.removeSession(session.title)} onClick={onRemove}>
      <TrashIcon size={14} />
    </RowTool>
  </Row>
)
