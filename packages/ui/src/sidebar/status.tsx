import type { SessionView } from '@pelmoria/contract'
import { classes } from '../kit'
import { UI } from '../texts'
import { isBusy } from '../threads'

/** A dot for work that goes on; still while only background work remains. */
export const WorkDot = ({ waiting }: { waiting: boolean }) => (
  <span
    role="img"
    aria-label={waiting ? UI.waitingBackground : UI.running}
    title={waiting ? UI.waitingBackground : undefined}
    className={classes(
      'size-2 shrink-0 rounded-full bg-info',
      waiting ? 'opacity-50' : 'animate-pulse motion-reduce:animate-none',
    )}
  />
)

export const Asking = ({ count }: { count: number }) => (
  <span className="shrink-0 text-xs font-medium text-warning">{UI.sessionAsking(count)}</span>
)

/** The one thing most worth knowing of a conversation, if there is any. */
export const PhaseDot = ({ s: session }: { s: SessionView }) => {
  if (session.asking) return <Asking count={session.asking} />
  if (session.lastTurnFailed)
    return <span className="shrink-0 text-xs font-medium text-danger">{UI.sessionFailed}</span>
  return isBusy(session) && <WorkDot waiting={session.phase === 'idle'} />
}
