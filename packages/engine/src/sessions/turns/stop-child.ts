import { bounded, TimedOut } from '../../core'
import { retireForReplacement } from '../child/retire'
import type { SessionState } from '../state/session-state'
import { finish } from './turns'

/** How long an agent program may take to confirm a stop. While it starts, it does not respond. */
const INTERRUPT_MS = 10_000

/** Asks the child to stop; its events tell when it has. A child that does not respond is ended. */
export const stopChild = async (session: SessionState): Promise<void> => {
  const { child, turn, deps } = session
  if (!child) return
  try {
    await bounded(child.interrupt(), { ms: INTERRUPT_MS, clock: deps.clock })
  } catch (error) {
    session.log('child.interrupt-failed', { error: String(error) })
    if (session.child !== child) return // The child has ended meanwhile, so it has stopped too.
    if (!(error instanceof TimedOut)) throw error
    const atWork = session.phase !== 'idle' || session.childState.run.cliRunning
    if (!atWork || session.turn !== turn) return
    await retireForReplacement(session)
    if (session.closed) return
    if (!session.child && session.turn === turn) finish(session, 'interrupted')
    if (!session.child) deps.onIdle()
  }
}
