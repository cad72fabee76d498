/*
 * Connects the AI's side work, which is judging code, writing briefs and answering side questions,
 * to the program that performs it. The choice of `jobs` is made once and shared by all three.
 * Engine events flow in through `onEvent`, and finished briefs refresh the view of their session.
 * `sessions` is a function because it is asked at the time of use.
 */
import path from 'node:path'
import type { EngineEvent } from '@pelmoria/contract'
import type { AccountStore } from '../accounts'
import { type AgentJobs, BriefJobs, briefStore, briefWriter, ClaudeJobs } from '../agent-jobs'
import type { ProjectStore } from '../projects'
import type { SessionManager } from '../sessions'
import { SideQuestions } from '../side-questions'
import { asideMethods } from './aside-methods'
import type { EngineCore } from './engine-core'
import type { EngineWorld } from './engine-world'

interface AgentJobsDeps {
  core: EngineCore
  world: EngineWorld
  dataDir: string
  /** The Claude program; fails while there is none. */
  claudePath(): string
  accounts: AccountStore
  projects: ProjectStore
  sessions(): SessionManager
}

/** The single questions that the AI is asked beside the work of the conversations' own agents. */
export const createAgentJobs = ({
  core,
  world,
  dataDir,
  claudePath,
  accounts,
  projects,
  sessions,
}: AgentJobsDeps) => {
  const claude = new ClaudeJobs(claudePath)
  // Supplied jobs win. A custom `startChild` without them means nobody is asked, so the Claude
  // program is not started behind its back.
  const jobs = world.agentJobs ?? (world.startChild ? noProgram : claude)
  const briefStored = briefStore(core.db)
  const briefs = new BriefJobs({
    ...core,
    briefs: briefStored,
    // Only keys that start with `project:` can yield a session for a brief; others give undefined.
    session: (key) => (key.startsWith('project:') ? sessions().get(key) : undefined),
    projectName: (id) => projects.get(id)?.name ?? '',
    write: briefWriter({
      accounts,
      ownAccountDir: world.userConfigDir,
      folder: path.join(dataDir, 'brief'),
      clock: core.clock,
      run: jobs.writeBrief,
    }),
    // The session may be gone by the time its brief changes, hence the optional call.
    changed: (key) => sessions().get(key)?.refreshView(),
  })
  const sides = new SideQuestions({ ...core, ask: jobs.askSide })

  return {
    /** What conversations ask of it. */
    forSessions: {
      judgeCode: jobs.judgeCode,
      briefOf: briefStored.briefOf,
      saidOutsideTurn: (key: string) => briefs.turnEnded(key),
    },
    methods: () => asideMethods({ sessions: sessions(), sides, briefs }),
    onEvent: (event: EngineEvent): void => {
      if (event.type === 'turn.ended') briefs.turnEnded(event.sessionKey)
      sides.onEvent(event)
    },
    async stop(): Promise<void> {
      briefs.stop()
      // Stops only the jobs made here; those supplied through `world` are left to their owner.
      await claude.stop()
    },
  }
}

/**
 * Resolves with a failure instead of rejecting, so callers take their normal path for a failed
 * job.
 */
const nobody = async () => ({ ok: false, error: 'no agent program' }) as const
/** Where the agents are not those of the program, there is nobody to ask. */
const noProgram: AgentJobs = { writeBrief: nobody, askSide: nobody, judgeCode: nobody }
