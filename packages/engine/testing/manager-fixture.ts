/*
 * Builds a session manager around a fake clock, a database and scripted agents, and hands all of
 * them to the test. The manager asks the returned world and dirs through callbacks, so a test can
 * change them while conversations run. Each agent that the manager starts is appended to agents,
 * and each event it emits to events. Dependencies that the caller passes replace the defaults;
 * with a startChild of its own, agents stays empty.
 */
import type { EngineEvent } from '@pelmoria/contract'
import { type MemoryReading, ROOMY } from '../src/agents'
import { ApprovalStore } from '../src/approvals'
import { AttachmentStore } from '../src/attachments'
import { DeferredWrites } from '../src/core'
import type { SessionManagerDeps } from '../src/sessions'
import { SessionManager } from '../src/sessions/manager/session-manager'
import type { Session } from '../src/sessions/session'
import { FakeClock } from './fake-clock'
import { tempAccounts } from './logins'
import { ScriptedAgent } from './scripted-agent'
import { takeUp } from './session-fixture'
import { tempDb, tempFolder } from './temp-db'

export { ROOMY }
export const FULL: MemoryReading = { ...ROOMY, available: 0 }

/** Conversations of one project and of the assistant, with agents that the test controls. */
export const setUp = ({
  db = tempDb(),
  clock = new FakeClock(),
  ...given
}: Partial<SessionManagerDeps> & { clock?: FakeClock } = {}) => {
  const dirs = new Map([['p1', tempFolder()]])
  const agents: ScriptedAgent[] = []
  const events: EngineEvent[] = []
  const approvals = new ApprovalStore(db, clock)
  const attachments = new AttachmentStore(tempFolder(), clock)
  // Change the fields of this object, not copies of them: the callbacks below read them anew on
  // each call.
  const world = { memory: ROOMY, autoHide: true, handoffAuto: true }
  const manager = new SessionManager({
    db,
    writes: new DeferredWrites(db, clock),
    clock,
    approvals,
    attachments,
    emit: (event) => events.push(event),
    log: () => {},
    pcId: 'pc',
    zunDir: tempFolder(),
    accounts: tempAccounts(db, clock),
    ownAccountDir: '/login',
    toolSummary: (tool) => tool,
    projectDir: (id) => dirs.get(id),
    autoHide: () => world.autoHide,
    handoffAuto: () => world.handoffAuto,
    memory: () => world.memory,
    // Tools are allowed without a question, while confirm answers that the person declined. A test
    // about permissions has to pass its own check.
    permissionCheck: () => ({
      automationChangeRefusal: () => null,
      canUseTool: async () => ({ behavior: 'allow' }),
      decideFor: async () => ({ allow: true }),
      confirm: async () => 'declined',
      refuseTool: () => null,
      askTool: () => false,
      runsUnasked: () => true,
      unaskedTurn: () => true,
      closeApprovals: () => {},
      declineQuestions: () => {},
      continueWithoutAnswers: () => false,
      writeEnded: () => {},
    }),
    startChild: () => {
      const agent = new ScriptedAgent()
      agents.push(agent)
      return agent
    },
    ...given,
  })
  /** Starts a conversation. Its agent is still working, or with `rests` it has answered. */
  const talk = async (session: Session, rests: boolean) => {
    session.send('안녕')
    // Takes the newest agent, so send must have started one by the time it returns. With a session
    // whose agent already runs, this could be the agent of another conversation.
    const agent = agents.at(-1) as ScriptedAgent
    takeUp(agent)
    if (rests) agent.answer('네')
    // Timers run on the fake clock, so work that is due within a second happens only through this
    // step.
    await clock.advance(1000)
    return session
  }
  return { db, clock, dirs, agents, events, approvals, attachments, world, manager, talk }
}

/**
 * Restarting keeps the database, the clock and the old map of project folders; agents, events and
 * world begin anew.
 */
type SetUp = ReturnType<typeof setUp>

/** Simulates a restart of the application: no conversation is loaded. */
export const restart = ({ db, clock, dirs }: SetUp) => setUp({ db, clock, projectDir: (id) => dirs.get(id) })
