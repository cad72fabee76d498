import { isBusy, type SessionView, type SubagentView } from '@pelmoria/contract'
import { BusyDot } from '../kit'
import { UI } from '../texts'

/** A dot for a running conversation. It does not blink while only background work remains. */
export const WorkDot = ({ waiting }: { waiting: boolean }) => (
  <BusyDot label={waiting ? UI.waitingBackground : UI.running} still={waiting} />
)

export const Asking = ({ count }: { count: number }) => (
  <span className="shrink-0 text-xs font-medium text-warning">{UI.sessionAsking(count)}</span>
)

const Failed = ({ text }: { text: string }) => (
  <span className="shrink-0 text-xs font-medium text-danger">{text}</span>
)

/** The most important state of a conversation, if it has any to show. */
export const PhaseDot = ({ s: session }: { s: SessionView }) => {
  if (session.asking) return <Asking count={session.asking} />
  if (session.lastTurnFailed) return <Failed text={UI.sessionFailed} />
  return isBusy(session) && <WorkDot waiting={session.phase === 'idle'} />
}

export const SubagentMark = ({ status }: Pick<SubagentView, 'status'>) => {
  if (status === 'failed') return <Failed text={UI.subagentFailed} />
  return status === 'running' && <BusyDot label={UI.subagentRunning} />
}
