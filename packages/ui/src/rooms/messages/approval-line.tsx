import type { RoomApproval, RoomMessageView } from '@pelmoria/contract'
import { CardFrame, OneAnswer, type OnRefused, useDecision } from '../../chat'
import { Button, CheckIcon, classes } from '../../kit'
import type { LocalApprovals } from '../state/use-local-approvals'
import { ROOM } from '../texts'
import { LocalCard, type OnLocal } from './local-card'
import { Spoken, SystemLine } from './message-parts'

export interface Deciding {
  me: string | null
  local: LocalApprovals
  onLocal: OnLocal
  /** Decides an approval that waits on another PC of the person, through its copy in the room. */
  onRoom: (id: string, decision: 'approve' | 'decline') => Promise<{ message?: string }>
  onRefused: OnRefused
}

/** An approval that the room's AI asked for. Only the person who called the AI can decide it. */
export const ApprovalLine = ({
  message,
  me,
  local,
  onLocal,
  onRoom,
  onRefused,
}: Deciding & { message: RoomMessageView }) => {
  const card = message.approval
  if (!card) return <SystemLine>{message.body}</SystemLine>
  if (card.status !== 'pending' || card.callerUserId !== me) return <ApprovalState card={card} />
  const approval = local.get(card.localId)
  if (!approval) return <RoomApprovalCard card={card} onRoom={onRoom} onRefused={onRefused} />
  return <LocalCard approval={approval} onLocal={onLocal} onRefused={onRefused} />
}

const ApprovalState = ({ card: { status, summary, callerName, pcName } }: { card: RoomApproval }) => (
  <Spoken ai head={ROOM.approvalHead(callerName, pcName)}>
    <p
      className={classes(
        'flex w-fit max-w-full gap-1.5 rounded-2xl px-3 py-1 text-sm',
        status === 'pending' ? 'bg-warning/10 text-warning' : 'bg-muted text-muted-foreground',
      )}
    >
      {(status === 'approved' || status === 'edited') && <CheckIcon size={14} className="mt-0.75 shrink-0" />}
      <span className="min-w-0">
        {summary.split('\n')[0]} · {status === 'pending' ? ROOM.waiting(callerName) : ROOM.decided[status]}
      </span>
    </p>
  </Spoken>
)

type CardProps = Pick<Deciding, 'onRoom' | 'onRefused'> & { card: RoomApproval }

const RoomApprovalCard = ({ card, onRoom, onRefused }: CardProps) => {
  const send = useDecision(onRefused)
  const answer = (decision: 'approve' | 'decline') => send(() => onRoom(card.id, decision))
  return (
    <OneAnswer onAnswer={answer}>
      {(decide) => (
        <CardFrame label={ROOM.approvalLabel(card.summary)}>
          <p className="text-xs font-medium text-warning">
            {ROOM.approvalHead(card.callerName, card.pcName)}
          </p>
          <p className="whitespace-pre-wrap">{ROOM.approvalAsk(card.summary)}</p>
          <div className="grid grid-cols-2 gap-2">
            <Button variant="primary" size="lg" onClick={() => decide('approve')}>
              {ROOM.approve}
            </Button>
            <Button size="lg" onClick={() => decide('decline')}>
              {ROOM.decline}
            </Button>
          </div>
          <p className="text-xs text-muted-foreground">{ROOM.approvalOnlyHere}</p>
        </CardFrame>
      )}
    </OneAnswer>
  )
}
