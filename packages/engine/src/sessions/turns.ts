import type { ChatMessage, EndedTurnStatus, ImageRef, MessageMeta } from '@pelmoria/contract'
import { ProviderRefusal } from '../agents'
import { stricter } from '../approvals'
import { folderExists } from '../projects'
import { appToolsNow, spawn } from './agent-child'
import { readImages } from './attached'
import { guarded } from './guarded'
import { noteDelivered, seedFor } from './handoff/seed'
import { holdSteered, takenUp, unqueue } from './held-messages'
import { clearIdle } from './idle-close'
import { needsJudge, readCodeMode } from './modes/code-mode'
import { judgeFirst } from './modes/first-message-judge'
import { setPhase } from './phase'
import { newMessage, post, showMessage, storeMessage } from './posting'
import { armQuiet, clearQuiet } from './quiet-note'
import { makeWay, retire } from './retire'
import type { Session } from './session'
import { allLimitedWait, pickStartAccount, setAccount } from './start-login'
import { RESUME_PROMPT, SESSION_TEXTS } from './texts'
import type { HeldMessage, TurnEnd, TurnRecord } from './turn-record'

/** Begins a turn with a stored message, or puts it first in the line when no further agent may run now. */
export const begin = (session: Session, message: HeldMessage): void => {
  const { kind, cwd, deps } = session
  clearIdle(session)
  const wait = message.resume ? allLimitedWait(session) : null
  session.waitingSlot = !wait && !session.child && !deps.mayStart(session)
  if (session.waitingSlot) {
    session.heldTexts.unshift(message)
    session.log('session.wait-slot', {})
    session.emitPhase()
    return
  }
  unqueue(session, message.msgId)
  const seed = seedFor(session, message)
  const turn = openTurn(session, { ...message, text: seed + takeNote(session, message) + message.text })
  turn.carriesHandoff = seed !== ''
  if (kind === 'project' && !session.child && !folderExists(cwd)) {
    session.log('session.folder-missing', { cwd })
    post(session, 'system', SESSION_TEXTS.folderMissing)
    endTurn(session, 'failed')
    return
  }
  const judge = needsJudge(session, message)
  if (wait) {
    setAccount(session, wait.to)
    setPhase(session, 'running')
    session.waitForReset(wait)
    return
  }
  if (session.child && appToolsNow(session) !== session.childAppTools && session.backgroundTasks === 0) {
    session.log('child.restart-tools', { tools: !session.childAppTools })
    setPhase(session, 'starting')
    void replaceChild(session, turn, () => handOver(session, turn))
  } else if (judge) {
    startAgent(session, () => judgeFirst(session, turn.id, () => startJudged(session, turn)))
  } else startAgent(session, () => handOver(session, turn))
}

const startJudged = (session: Session, turn: TurnRecord): void => {
  startAgent(session, () => handOver(session, turn))
  if (!session.child) session.deps.onIdle()
}

/** The note that waits for a turn, unless it would tell this one's agent what it may not act on. */
const takeNote = (session: Session, { network }: HeldMessage): string => {
  const { pendingNote: note } = session
  if (!note || stricter(network, note.network) !== network) return ''
  session.pendingNote = null
  return note.text
}

const openTurn = (session: Session, { msgId, text, images, tag, network }: HeldMessage): TurnRecord => {
  const { key, deps, ownerTags } = session
  const at = deps.clock.now()
  const turn: TurnRecord = {
    id: msgId,
    tag,
    at,
    network,
    tagged: ownerTags.get(msgId) ?? [],
    userText: text,
    images,
    startedBy: null,
    interrupted: false,
    steered: false,
    takenBack: false,
    carriesHandoff: false,
    quietPosted: false,
    answer: null,
    posted: null,
    steps: [],
    sent: new Set(),
    switchCount: 0,
    switchedFrom: null,
    ladder: 0,
    rejected: null,
    recovered: false,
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

/**
 * Ends the running turn's child, and another one takes over. Meanwhile nobody is there whom a stop could reach, so
 * it counts here.
 */
export const replaceChild = async (
  session: Session,
  turn: TurnRecord,
  takeOver: () => void,
): Promise<void> => {
  await makeWay(session)
  if (session.closed) return
  guarded(session, 'replace-child', () => {
    if (turn.interrupted) finish(session, 'interrupted')
    else startAgent(session, takeOver)
    if (!session.child) session.deps.onIdle()
  })
}

/** Starts the running turn's agent; when that fails, so does the turn. */
export const startAgent = (session: Session, start: () => void): void => {
  try {
    start()
  } catch (error) {
    startFailed(session, error)
  }
}

const handOver = (session: Session, turn: TurnRecord): void => {
  if (!session.child) {
    pickStartAccount(session)
    spawn(session)
  }
  toChild(session, turn.userText, turn.images, turn.id)
  setPhase(session, session.initialized ? 'running' : 'starting')
  armQuiet(session)
}

/** Gives a message to an agent that takes over, and then what was put into the turn and never taken up. */
export const sendAgain = (session: Session, text: string, images: readonly ImageRef[]): void => {
  const steered = [...session.steeredMsgs.values()]
  session.steeredMsgs.clear()
  toChild(session, text, images)
  for (const held of steered) steerInto(session, held)
  armQuiet(session)
}

const startFailed = (session: Session, error: unknown): void => {
  session.log('child.start-failed', { error: String(error) })
  void retire(session)
  post(session, 'system', error instanceof ProviderRefusal ? error.message : SESSION_TEXTS.startFailed)
  finish(session, 'failed')
}

/** Puts a further message into the running turn. */
export const steerInto = (session: Session, held: HeldMessage): void => {
  session.steeredMsgs.set(toChild(session, held.text, held.images, held.msgId), held)
}

/**
 * Gives the running turn's agent a message; the answer is the agent's own id of it. What is just the stored message
 * `msgId` does not reach the agent twice, even if nobody learned that it has read it.
 */
export const toChild = (
  session: Session,
  text: string,
  images: readonly ImageRef[],
  msgId?: string,
): string => {
  const { child, turn } = session
  if (!child) throw new Error('the conversation has no agent')
  const sentId = child.send(text, readImages(session, images), msgId)
  turn?.sent.add(sentId)
  if (text.endsWith(RESUME_PROMPT)) session.askedToGoOn = session.gen
  return sentId
}

/** Ends the turn, if one runs, and goes on with the next message. For when no agent is at work any more. */
export const finish = (session: Session, status: EndedTurnStatus): void => {
  endTurn(session, status)
  if (session.turn) return
  setPhase(session, 'idle')
  drain(session)
}

/** Begins the first held message once nothing runs. */
export const drain = (session: Session): void => {
  if (session.closed || session.turn || session.phase !== 'idle') return
  const next = session.heldTexts.shift()
  if (next) begin(session, next)
}

/** Ends the running turn with its answer. The agent may still be at work, so the phase stays. */
export const endTurn = (session: Session, status: EndedTurnStatus): void => {
  const { turn, key, deps } = session
  if (!turn) return
  const { turns, held, atomically } = deps.tables
  if (!session.child) holdSteered(session)
  const answer = turn.takenBack ? null : (turn.answer ?? turn.posted)
  const last = lastMessage(session, turn, status)
  atomically(() => {
    if (last) storeMessage(session, last)
    held.remove(turn.id)
    turns.end(turn.id, status, deps.clock.now())
    noteDelivered(session)
  })
  if (last) showMessage(session, last)
  // Whoever does not name what they take up has had everything by now.
  if (!session.echoesSends) takenUp(session, turn.sent)

  session.turn = null
  session.tool = null
  session.latestTurnFailed = status === 'failed'
  clearQuiet(session)
  if (status === 'failed') session.refreshView()
  session.log('turn.end', { turnId: turn.id, status })
  void readCodeMode(session)
  deps.emit({ type: 'turn.ended', sessionKey: key, status })
  tellTurnEnd(session, { tag: turn.tag, status, answer, turnId: turn.id, network: turn.network })
  goOnWithSteered(session)
}

/** What was put into a turn and comes too late for it begins another one, which the agent has already. */
const goOnWithSteered = (session: Session): void => {
  const { steeredMsgs } = session
  const [next] = steeredMsgs
  if (!next || session.turn) return
  const [sentId, message] = next
  unqueue(session, message.msgId)
  const turn = openTurn(session, message)
  for (const id of steeredMsgs.keys()) turn.sent.add(id)
  steeredMsgs.delete(sentId)
  turn.steered = steeredMsgs.size > 0
  armQuiet(session)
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

/** Posts the answer so far while the turn goes on. */
export const sayNow = (session: Session, turn: TurnRecord): void => {
  if (turn.answer !== null) post(session, 'assistant', turn.answer, takeSteps(turn))
  turn.posted = turn.answer ?? ''
  turn.answer = null
}

/** Ends the turn with a note to the person, after what the agent has said. */
export const endWithNote = (
  session: Session,
  turn: TurnRecord,
  status: EndedTurnStatus,
  note: string,
  meta?: MessageMeta,
): void => {
  if (turn.answer !== null) sayNow(session, turn)
  post(session, 'system', note, meta)
  endTurn(session, status)
}

/** Each listener has its own work waiting for this. */
const tellTurnEnd = (session: Session, end: TurnEnd): void => {
  for (const listener of [...session.turnEndListeners]) guarded(session, 'turn-end', () => listener(end))
  guarded(session, 'turn-end', () => session.handoffTurnEnded(end))
  guarded(session, 'turn-end', () => session.deps.turnEnded?.(session, end))
}
