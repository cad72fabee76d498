import { isLimit } from '../../accounts'
import { type AgentEvent, applyTodo } from '../../agents'
import { showAppView } from '../app-views/app-views'
import { markBackgroundOrigin, markTaskOrigins, settleBackground, willReport } from '../child/background-work'
import { storeReportedServers } from '../child/connections'
import { armIdle } from '../child/idle-close'
import { setProviderSession } from '../child/provider-session'
import { detachChild } from '../child/retire'
import { readTodos } from '../child/todos'
import { noteDelivered } from '../handoff/seed'
import { onLimit } from '../limits/limits'
import { nextLadder } from '../limits/switching'
import type { SessionState } from '../state/session-state'
import { RESTART_NOTE, RESUME_PROMPT, SESSION_TEXTS } from '../texts'
import { addCreatedFile } from '../turns/created-files'
import { markRead, returnToQueue } from '../turns/held-messages'
import { ownWorkTag, reportToSender } from '../turns/own-work'
import { setOwnWork, setPhase } from '../turns/phase'
import { post } from '../turns/posting'
import { armQuiet } from '../turns/quiet-note'
import { sendAgain, toChild } from '../turns/to-child'
import { postOnTurn } from '../turns/turn-end'
import { finish, restartTurn } from '../turns/turns'
import { onResult } from './agent-result'
import { handleInit, handleRunning, hasBegun, markBegun } from './turn-start'
import { handlePrompt, recordScheduledJob } from './woken'

type Of<Kind extends AgentEvent['kind']> = Extract<AgentEvent, { kind: Kind }>

const STEPS_MAX = 200
const TURN_TOOLS_TURNS = 30
const TURN_TOOLS_MAX = 40
const TOOL_NAME_MAX = 80
/** Changes of the context size by fewer tokens are not sent to the pages. */
const CONTEXT_STEP = 1000

/** Updates the conversation for an event of its agent. */
export const onEvent = (session: SessionState, event: AgentEvent): void => {
  if (session.turn && event.kind !== 'idle' && event.kind !== 'rate-limit') armQuiet(session)
  const handle = HANDLERS[event.kind] as ((session: SessionState, event: AgentEvent) => void) | undefined
  handle?.(session, event)
}

/** The agent sends "init" with every turn, not only with the first. */
const onInit = (session: SessionState, { providerSessionId, servers, tools, commands }: Of<'init'>): void => {
  const isNewSession = providerSessionId !== session.providerSessionId
  session.deps.tables.atomically(() => {
    if (isNewSession) setProviderSession(session, providerSessionId)
    noteDelivered(session)
  })
  readTodos(session, () => (isNewSession ? [] : null))
  session.childState.markInitialized()
  if (commands) session.slashCommands = commands
  if (servers) storeReportedServers(session, servers, tools)
  if (session.turn) handleInit(session, session.turn)
  if (session.phase === 'starting') setPhase(session, 'running')
}

const onRunning = (session: SessionState): void => {
  const { turn } = session
  const looksLikeCronJob = !turn && session.backgroundTasks === 0 && !session.plansLostWithChild
  if (looksLikeCronJob) session.wakePlans.wokeUp()
  setOwnWork(session, session.childState.run.background, true, session.childState.run.reportDue)
  if (!turn) return
  handleRunning(session, turn)
  setPhase(session, 'running')
}

/** The agent has read a message. Older programs do not report that, so remember that this one does. */
const onPickedUp = (session: SessionState, { id }: Of<'picked-up'>): void => {
  const { turn } = session
  session.childState.markReportsReads()
  markRead(session, [id])
  if (turn?.sent.has(id)) markBegun(session, turn)
}

/**
 * Handles a message that the agent had read before the application restarted. Its turn may have been cut, so the agent
 * is asked to carry on. One such request covers all these messages, so the turns of the others just end.
 */
const onReadBefore = (session: SessionState, { id }: Of<'read-before'>): void => {
  const { turn } = session
  markRead(session, [id])
  if (turn?.id !== id) return
  if (turn.interrupted || session.resumedGen === session.gen) finish(session, 'interrupted')
  else {
    turn.presumedBy = null
    turn.userText = RESTART_NOTE + RESUME_PROMPT
    turn.images = []
    toChild(session, turn.userText, turn.images)
  }
}

const onWithdrawn = (session: SessionState, { id }: Of<'withdrawn'>): void => {
  const { turn, gen } = session
  returnToQueue(session, id)
  // The agent will never begin this turn, so end it here. A turn that has already begun ends with its result.
  if (turn?.sent.has(id) && turn.startedBy !== gen) finish(session, 'interrupted')
}

const onIdle = (session: SessionState): void => {
  const { turn } = session
  session.childState.setWokenFor(null)
  setOwnWork(session, session.childState.run.background, false, false)
  const { reportsReads, echoesSends } = session.childState.run
  if (!turn || hasBegun(session, turn)) {
    // This agent does not report which messages it reads, so an idle one has read them all.
    if (turn && !reportsReads && !echoesSends) markRead(session, turn.sent)
    finish(session, turn?.interrupted ? 'interrupted' : 'done')
  } else if (turn.leftOverFrom && !reportsReads) {
    // The agent will not start on these messages any more: they were stopped with the previous turn, or lost when it
    // failed.
    if (turn.leftOverFrom === 'failed' && !turn.interrupted) sendAgain(session, turn.userText, turn.images)
    else {
      markRead(session, turn.sent)
      finish(session, 'interrupted')
    }
  } // Otherwise the agent has only finished its earlier work, and the turn is still to begin.
}

const onActivity = (session: SessionState, { text: words, tool }: Of<'activity'>): void => {
  const { turn, key, deps } = session
  if (tool) {
    recordScheduledJob(session, tool.name, tool.input)
    session.wakePlans.toolCalled(tool.name, tool.input)
  }
  if (!turn) return
  if (tool) {
    session.tool = tool
    session.runsTools = true
    recordTool(session, turn.id, tool.name)
  }
  const text = words ?? deps.toolSummary(tool?.name ?? '', tool?.input)
  if (turn.steps.at(-1) !== text) turn.steps.push(text)
  if (turn.steps.length > STEPS_MAX) turn.steps.shift()
  deps.emit({ type: 'turn.activity', sessionKey: key, text })
}

const onText = (session: SessionState, { text }: Of<'assistant-text'>): void => {
  session.tool = null
  session.runsTools = false
  if (session.turn) session.turn.answer = text
}

/** Records which tools the latest turns used. */
const recordTool = ({ turnTools }: SessionState, turnId: string, name: string): void => {
  const tools = turnTools.get(turnId) ?? []
  const cut = name.slice(0, TOOL_NAME_MAX)
  if (!tools.includes(cut) && tools.length < TURN_TOOLS_MAX) tools.push(cut)
  turnTools.delete(turnId)
  turnTools.set(turnId, tools)
  const [oldest] = turnTools.keys()
  if (turnTools.size > TURN_TOOLS_TURNS && oldest !== undefined) turnTools.delete(oldest)
}

const onContext = (session: SessionState, { tokens }: Of<'context'>): void => {
  const before = session.historyState.contextTokens
  session.historyState.setContextTokens(tokens)
  if (before === null || Math.abs(tokens - before) >= CONTEXT_STEP) session.refreshView()
}

const onFileTouched = (session: SessionState, { path }: Of<'file-touched'>): void => {
  addCreatedFile(session, path)
  session.check.writeEnded(path)
}

/**
 * The agent's background tasks have changed. If the last one ends outside a turn, the agent has yet to report on it.
 */
const onBackground = (session: SessionState, { ids }: Of<'background'>): void => {
  const { background, cliRunning, reportDue } = session.childState.run
  markTaskOrigins(session, ids)
  const lastTaskEnded = ids.length === 0 && background.length > 0
  setOwnWork(session, ids, cliRunning, reportDue || (lastTaskEnded && !session.turn))
}

const onSubagentStarted = (session: SessionState, event: Of<'subagent-started'>): void => {
  const { key, historyState, deps } = session
  const { childId } = session.childState
  const { id, title, agentType, prompt } = event
  deps.tables.background.addSubagent(key, {
    id,
    title,
    agentType,
    prompt,
    providerSessionId: event.providerSessionId ?? session.providerSessionId,
    childId,
    tag: historyState.lastTag,
    at: deps.clock.now(),
  })
  historyState.addSubagent(id)
  markBackgroundOrigin(session, id)
  session.log('subagent.start', { id })
  session.refreshView()
}

const onWorkflowStarted = (session: SessionState, event: Of<'workflow-started'>): void => {
  const { key, historyState, deps } = session
  const { childId } = session.childState
  const { id, runId, name, description } = event
  const [at, tag] = [deps.clock.now(), historyState.lastTag]
  deps.tables.background.addWorkflow(key, { id, runId, name, description, childId, tag, at })
  historyState.addWorkflow(id)
  markBackgroundOrigin(session, id)
  session.log('workflow.start', { id, name })
  session.refreshView()
}

const onWorkflowProgress = (session: SessionState, event: Of<'workflow-progress'>): void => {
  const { key, historyState, deps } = session
  const { id, phases, agents, agentIds } = event
  historyState.addWorkflowAgents(id, agentIds)
  if (deps.tables.background.setProgress(key, id, JSON.stringify({ phases, agents }))) session.refreshView()
}

const onBackgroundEnded = (session: SessionState, { id, status }: Of<'subagent-ended'>): void => {
  const { key, deps } = session
  if (deps.tables.background.end(key, id, status, deps.clock.now())) session.refreshView()
  session.childState.networkAgentEnded(id)
  if (!session.turn && session.phase === 'idle') armIdle(session)
}

/** Records the limit on the turn: if the child exits without an answer, this is why. */
const onRateLimit = (session: SessionState, event: Of<'rate-limit'>): void => {
  const { turn } = session
  if (turn && isLimit(event) && !session.lacks('accountSwitch')) turn.reportedLimit = event
}

/** Handles a child that has ended without being asked to. */
export const onExit = (session: SessionState): void => {
  if (session.deps.ending?.()) return
  const { turn } = session
  // The message was added to the previous turn too late, and the child has not begun to answer it.
  const isUnread = session.turn?.leftOverFrom && session.turn.startedBy !== session.gen
  const { childId } = session.childState
  const owesReport = !turn && willReport(session)
  const tag = ownWorkTag(session)
  detachChild(session)
  settleBackground(session, childId)
  if (owesReport) {
    const message = post(session, 'system', SESSION_TEXTS.stoppedMidway, { failed: true })
    reportToSender(session, tag, 'failed', message)
  }
  if (turn && !turn.interrupted) {
    if (turn.reportedLimit) onLimit(session, turn, turn.reportedLimit)
    else if (turn.ladder > 0)
      nextLadder(session, turn) // the agent session fails under its new login
    else if (isUnread) {
      restartTurn(session, turn)
      return
    } else postOnTurn(session, turn, SESSION_TEXTS.stoppedMidway, { failed: true })
    if (session.childState.switching) return
  }
  finish(session, turn?.interrupted ? 'interrupted' : 'failed')
}

const HANDLERS: { [Kind in AgentEvent['kind']]?: (session: SessionState, event: Of<Kind>) => void } = {
  init: onInit,
  running: onRunning,
  idle: onIdle,
  activity: onActivity,
  'assistant-text': onText,
  result: onResult,
  'rate-limit': onRateLimit,
  'picked-up': onPickedUp,
  prompted: handlePrompt,
  'read-before': onReadBefore,
  withdrawn: onWithdrawn,
  context: onContext,
  'tools-done': (session) => {
    session.runsTools = false
    session.check.writeEnded()
  },
  'file-touched': onFileTouched,
  'mcp-result': showAppView,
  todos: (session, { op }) => readTodos(session, () => applyTodo(session.todoList ?? [], op)),
  background: onBackground,
  'subagent-started': onSubagentStarted,
  'workflow-started': onWorkflowStarted,
  'workflow-progress': onWorkflowProgress,
  'subagent-ended': onBackgroundEnded,
}
