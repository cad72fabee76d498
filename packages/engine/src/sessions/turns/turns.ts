import type { EndedTurnStatus } from '@pelmoria/contract'
import { ProviderRefusal } from '../../agents'
import { PERSON } from '../../approvals'
import { folderExists } from '../../projects'
import { spawn } from '../child/agent-child'
import { clearIdle } from '../child/idle-close'
import { retire, retireForReplacement } from '../child/retire'
import { allLimitedWait, pickStartAccount, setAccount } from '../child/start-login'
import { guarded } from '../guarded'
import { seedFor } from '../handoff/seed'
import { needsCodeModeJudge } from '../modes/code-mode'
import { judgeFirstMessage } from '../modes/first-message-judge'
import type { SessionState } from '../state/session-state'
import type { HeldMessage, TurnRecord } from '../state/turn-record'
import { SESSION_TEXTS, unansweredNote } from '../texts'
import { unansweredBeforeStart } from './attached'
import { unqueue } from './held-messages'
import { openTurn } from './open-turn'
import { setPhase } from './phase'
import { post } from './posting'
import { armQuiet } from './quiet-note'
import { toChild } from './to-child'
import { endTurn } from './turn-end'

/** Begins a turn with a stored message. If no agent may start now, puts the message first in the queue. */
export const begin = (session: SessionState, message: HeldMessage): void => {
  const { kind, cwd, queue, deps } = session
  clearIdle(session)
  const wait = message.resume ? allLimitedWait(session) : null
  if (!wait && !session.child && !deps.mayStart(session.conversation)) {
    queue.holdForChildSlot(message)
    session.log('session.wait-slot', {})
    session.emitPhase()
    return
  }
  queue.endSlotWait()
  unqueue(session, message.msgId)
  // Read before the turn opens: only until then does `backgroundTasks` count work that belongs to no task, such as a
  // report that is due.
  const toolsChanged = session.backgroundTasks === 0 && session.toolsChanged
  if (queue.missed === undefined) queue.missed = unansweredBeforeStart(session)
  const seed = seedFor(session, message)
  const turn = openTurn(session, withMissed(session, message, seed + queue.takeNote(message.network)))
  turn.carriesHandoff = seed !== ''
  // The agent would create the missing folder again and work in there.
  if (kind === 'project' && !folderExists(cwd)) {
    session.log('session.folder-missing', { cwd })
    post(session, 'system', SESSION_TEXTS.folderMissing, { failed: true })
    endTurn(session, 'failed')
    return
  }
  const judge = needsCodeModeJudge(session, message)
  if (wait) {
    setAccount(session, wait.to)
    setPhase(session, 'running')
    session.waitForReset(wait)
    return
  }
  const moved = session.childCwd !== cwd
  if (session.child && (moved || toolsChanged)) {
    session.log('child.restart-tools', { tools: session.appToolsNow() })
    setPhase(session, 'starting')
    void replaceChild(session, turn, () => sendTurn(session, turn))
  } else if (judge) {
    startAgent(session, () =>
      judgeFirstMessage(session, turn.id, () => startAfterCodeModeDecision(session, turn)),
    )
  } else startAgent(session, () => sendTurn(session, turn))
}

/** The message as the agent gets it: after a note and the person's earlier messages that the agent does not know. */
const withMissed = ({ queue }: SessionState, message: HeldMessage, note: string): HeldMessage => {
  const isOwn = message.network === PERSON && message.tag === null
  // A command works only at the start of the text, so put no earlier messages before it.
  const earlier = isOwn && !/^\s*[/$]/.test(message.text) ? queue.missed : null
  return {
    ...message,
    text: note + (earlier ? unansweredNote(earlier.text) : '') + message.text,
    images: [...(earlier?.images ?? []), ...message.images],
  }
}

const startAfterCodeModeDecision = (session: SessionState, turn: TurnRecord): void => {
  startAgent(session, () => sendTurn(session, turn))
  if (!session.child) session.deps.onIdle() // the start failed, so its slot is free
}

/**
 * Ends the running turn's child and then calls `takeOver` to start another one. A stop in between finds no child, so it
 * is applied here.
 */
export const replaceChild = async (
  session: SessionState,
  turn: TurnRecord,
  takeOver: () => void,
): Promise<void> => {
  await retireForReplacement(session)
  if (session.closed) return
  guarded(session, 'replace-child', () => {
    if (turn.interrupted) finish(session, 'interrupted')
    else startAgent(session, takeOver)
    if (!session.child) session.deps.onIdle()
  })
}

/** Runs `start`, which starts the running turn's agent. If it throws, the turn fails. */
export const startAgent = (session: SessionState, start: () => void): void => {
  try {
    start()
  } catch (error) {
    startFailed(session, error)
  }
}

/** Gives the turn to a new child, since the last one has ended without reading its message. */
export const restartTurn = (session: SessionState, turn: TurnRecord): void => {
  turn.leftOverFrom = null
  turn.steered = false
  session.queue.holdSteered()
  startAgent(session, () => sendTurn(session, turn))
}

const sendTurn = (session: SessionState, turn: TurnRecord): void => {
  if (!session.child) {
    pickStartAccount(session)
    spawn(session)
  }
  toChild(session, turn.userText, turn.images, turn.id)
  setPhase(session, session.childState.run.initialized ? 'running' : 'starting')
  armQuiet(session)
}

const startFailed = (session: SessionState, error: unknown): void => {
  session.log('child.start-failed', { error: String(error) })
  void retire(session)
  post(session, 'system', error instanceof ProviderRefusal ? error.message : SESSION_TEXTS.startFailed, {
    failed: true,
  })
  finish(session, 'failed')
}

/** Ends the turn, if one runs, and begins the next one. To be called when no agent is working any more. */
export const finish = (session: SessionState, status: EndedTurnStatus): void => {
  endTurn(session, status)
  if (session.turn) return
  setPhase(session, 'idle')
  drain(session)
}

/** Begins a turn with the first held message if no turn runs. */
export const drain = (session: SessionState): void => {
  if (session.closed || !session.canBeginTurn) return
  const { phase } = session
  const next = session.queue.takeNext()
  if (!next) return
  begin(session, next)
  // The phase may be the same as before, but the number of held messages has changed. For a wait for a slot, `begin`
  // has already reported it.
  if (session.phase === phase && !session.queue.waitingSlot) session.emitPhase()
}
