import type { ChatMessage, EndedTurnStatus } from '@pelmoria/contract'
import { ProviderRefusal } from '../agents'
import { folderExists } from '../projects'
import { appToolsNow, spawn } from './agent-child'
import { guarded } from './guarded'
import { takenUp, unqueue } from './held-messages'
import { clearIdle } from './idle-close'
import { setPhase } from './phase'
import { newMessage, post, showMessage, storeMessage } from './posting'
import { armQuiet, clearQuiet } from './quiet-note'
import { retire } from './retire'
import type { Session } from './session'
import { SESSION_TEXTS } from './texts'
import type { HeldMessage, TurnEnd, TurnRecord } from './turn-record'

/** Begins a turn with a stored message, or puts it first in the line when no further agent may run now. */
export const begin = (session: Session, message: HeldMessage): void => {
  const { kind, cwd, deps } = session
  clearIdle(session)
  session.waitingSlot = !session.child && !deps.mayStart(session)
  if (session.waitingSlot) {
    session.heldTexts.unshift(message)
    session.log('session.wait-slot', {})
    session.emitPhase()
    return
  }
  unqueue(session, message.msgId)
  const turn = openTurn(session, message)
  if (kind === 'project' && !session.child && !folderExists(cwd)) {
    session.log('session.folder-missing', { cwd })
    post(session, 'system', SESSION_TEXTS.folderMissing)
    endTurn(session, 'failed')
    return
  }
  if (session.child && appToolsNow(session) !== session.childAppTools && session.backgroundTasks === 0) {
    void restartForTools(session, turn, message.text)
  } else handOver(session, message.text)
}

const openTurn = (session: Session, { msgId, tag, network }: HeldMessage): TurnRecord => {
  const { key, deps, ownerTags } = session
  const at = deps.clock.now()
  const turn: TurnRecord = {
    id: msgId,
    tag,
    at,
    network,
    tagged: ownerTags.get(msgId) ?? [],
    started: false,
    interrupted: false,
    steered: false,
    takenBack: false,
    quietPosted: false,
    answer: null,
    posted: null,
    steps: [],
    sent: new Set(),
  }
  ownerTags.delete(msgId)
  session.turn = turn
  session.lastNetwork = network
  session.lastTag = tag
  session.latestTurnFailed = false
  deps.tables.turns.begin(key, turn, at)
  session.log('turn.begin', { turnId: turn.id })
  return turn
}

/** A child that cannot gain or lose the app's tools makes room for one that starts with the right ones. */
const restartForTools = async (session: Session, turn: TurnRecord, text: string): Promise<void> => {
  session.log('child.restart-tools', { tools: !session.childAppTools })
  setPhase(session, 'starting')
  await retire(session)
  if (session.closed) return
  // Stopped while there was no child that could have been asked to stop.
  if (turn.interrupted) finish(session, 'interrupted')
  else handOver(session, text)
}

const handOver = (session: Session, text: string): void => {
  try {
    if (!session.child) spawn(session)
    toChild(session, text)
  } catch (error) {
    startFailed(session, error)
    return
  }
  setPhase(session, session.initialized ? 'running' : 'starting')
  armQuiet(session)
}

const startFailed = (session: Session, error: unknown): void => {
  session.log('child.start-failed', { error: String(error) })
  void retire(session)
  post(session, 'system', error instanceof ProviderRefusal ? error.message : SESSION_TEXTS.startFailed)
  finish(session, 'failed')
}

/** Gives the running turn's agent a message; the answer is the agent's own id of it. */
export const toChild = ({ child, turn }: Session, text: string): string => {
  if (!child) throw new Error('the conversation has no agent')
  const sentId = child.send(text)
  turn?.sent.add(sentId)
  return sentId
}

/** Ends the turn, if one runs, and goes on with the next message. For when no agent is at work any more. */
export const finish = (session: Session, status: EndedTurnStatus): void => {
  endTurn(session, status)
  setPhase(session, 'idle')
  drain(session)
}

/** Begins the first held message once nothing runs. */
export const drain = (session: Session): void => {
  if (session.closed || session.turn || session.phase !== 'idle') return
  const next = session.heldTexts.shift()
  if (next) begin(session, next)
}

/** One more agent may be able to run now. */
export const wake = (session: Session): void => {
  if (!session.waitingSlot) return
  session.waitingSlot = false
  drain(session)
}

/** Ends the running turn with its answer. The agent may still be at work, so the phase stays. */
export const endTurn = (session: Session, status: EndedTurnStatus): void => {
  const { turn, key, deps } = session
  if (!turn) return
  const { turns, held, atomically } = deps.tables
  const answer = turn.takenBack ? null : (turn.answer ?? turn.posted)
  const last = lastMessage(session, turn, status)
  atomically(() => {
    if (last) storeMessage(session, last)
    held.remove(turn.id)
    turns.end(turn.id, status, deps.clock.now())
  })
  if (last) showMessage(session, last)
  takenUp(session, turn.sent)

  session.turn = null
  session.tool = null
  session.latestTurnFailed = status === 'failed'
  clearQuiet(session)
  if (status === 'failed') session.refreshView()
  session.log('turn.end', { turnId: turn.id, status })
  deps.emit({ type: 'turn.ended', sessionKey: key, status })
  tellTurnEnd(session, { tag: turn.tag, status, answer, turnId: turn.id, network: turn.network })
}

const lastMessage = (session: Session, turn: TurnRecord, status: EndedTurnStatus): ChatMessage | null => {
  if (turn.takenBack) return null
  if (turn.answer !== null) return newMessage(session, 'assistant', turn.answer, takeSteps(turn))
  if (status === 'done' && turn.posted === null) {
    return newMessage(session, 'system', SESSION_TEXTS.noAnswer, takeSteps(turn))
  }
  return null
}

/** What the agent did so far goes with the message that is posted now, and with none after it. */
export const takeSteps = (turn: TurnRecord): { steps: string[] } | undefined => {
  const steps = turn.steps.splice(0)
  return steps.length > 0 ? { steps } : undefined
}

/** Each listener has its own work waiting for this. */
const tellTurnEnd = (session: Session, end: TurnEnd): void => {
  for (const listener of [...session.turnEndListeners]) guarded(session, 'turn-end', () => listener(end))
  guarded(session, 'turn-end', () => session.deps.turnEnded?.(session, end))
}
