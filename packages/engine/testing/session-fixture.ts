/*
 * Opens a session on a real database with a fake clock, and replaces each agent process with a
 * `ScriptedAgent`. The session's events, log entries and started agents land in arrays that the
 * test reads afterwards. A typical test sends a message through the session, lets the agent take
 * it up with `takeUp`, answers it, and calls `settle` before it checks the result. Any dependency
 * can be replaced through the setup.
 */
import type { ConversationKind, EngineEvent, EngineEventType } from '@pelmoria/contract'
import type { AgentChildOptions } from '../src/agents'
import { AttachmentStore } from '../src/attachments'
import { type Db, DeferredWrites } from '../src/core'
import { Session } from '../src/sessions/session'
import type { SessionDeps } from '../src/sessions/session-deps'
import { sessionTables } from '../src/sessions/tables'
import { FakeClock } from './fake-clock'
import { tempAccounts } from './logins'
import { ScriptedAgent } from './scripted-agent'
import { tempDb, tempFolder } from './temp-db'

interface Setup extends Partial<SessionDeps> {
  kind?: ConversationKind
  /**
   * Without a key, the kind is used with `:1`, as in `project:1`.
   */
  key?: string
  cwd?: string
  clock?: FakeClock
  db?: Db
}

/** A conversation with a real database, and agents that the test controls. */
export const openSession = ({ kind = 'project', key = `${kind}:1`, ...setup }: Setup = {}) => {
  // These three are taken out because they are used here and also returned, so a test can open a
  // second session on the same database, folder and clock. The rest replaces the defaults below.
  const { cwd = tempFolder(), clock = new FakeClock(), db = tempDb(), ...deps } = setup
  const events: EngineEvent[] = []
  const log: string[] = []
  const agents: ScriptedAgent[] = []
  const started: AgentChildOptions[] = []
  const session = new Session(key, kind, cwd, {
    tables: sessionTables(new DeferredWrites(db, clock)),
    clock,
    emit: (event) => events.push(event),
    // Keeps only the kind of each entry and drops its details.
    log: (kind) => log.push(kind),
    approvals: { pending: () => [], raiseLate: () => {} },
    attachments: new AttachmentStore(tempFolder(), clock),
    // Denies each permission request and asks nobody. A test about approvals has to pass its own
    // check.
    permissionCheck: () => ({
      automationChangeRefusal: () => null,
      canUseTool: async () => ({ behavior: 'deny', message: 'not asked in this test' }),
      decideFor: async () => ({ allow: false, message: 'not asked in this test' }),
      confirm: async () => 'declined',
      refuseTool: () => null,
      askTool: () => true,
      runsUnasked: () => false,
      unaskedTurn: () => false,
      // Goes into the same list as the session's log, so a test can check the order of both.
      closeApprovals: () => log.push('approvals closed'),
      declineQuestions: () => log.push('questions passed over'),
      continueWithoutAnswers: () => false,
      writeEnded: () => {},
    }),
    // `agents` and `started` grow together: `started[1]` holds the options of `agents[1]`. Both
    // stay empty if the test passes its own `startChild`.
    startChild: (options) => {
      const agent = new ScriptedAgent()
      agents.push(agent)
      started.push(options)
      return agent
    },
    accounts: tempAccounts(db, clock),
    ownAccountDir: '/login',
    toolSummary: (tool) => tool,
    onChildCount: () => {},
    // Lets agents start at once; a test of waiting sessions replaces it.
    mayStart: () => true,
    onIdle: () => {},
    ...deps,
  })
  return {
    session,
    clock,
    db,
    cwd,
    events,
    log,
    agents,
    started,
    /** The latest agent. */
    agent: () => agents.at(-1) as ScriptedAgent,
    /** Waits until all pending asynchronous work is done. */
    settle: () => clock.advance(0),
    // Narrows the type too, so a test can read the fields of that event without a cast.
    of: <T extends EngineEventType>(type: T) =>
      events.filter((event): event is Extract<EngineEvent, { type: T }> => event.type === type),
    /** The messages as one line each: role, text, and "…" while a message is queued. */
    transcript: () =>
      session.history().map(({ role, text, meta }) => `${role}: ${text}${meta?.queued ? ' …' : ''}`),
  }
}

/** Sends the events of a real agent that begins to read the last message. */
export const takeUp = (agent: ScriptedAgent, providerSessionId = 'agent-session'): void => {
  // Without a sent message, `picked-up` is left out and the other two events still go out. Once it
  // is pushed, the agent refuses to withdraw that message.
  const latest = agent.sent.at(-1)
  agent.push({ kind: 'running' })
  if (latest) agent.push({ kind: 'picked-up', id: latest.id })
  agent.push({ kind: 'init', providerSessionId })
}
