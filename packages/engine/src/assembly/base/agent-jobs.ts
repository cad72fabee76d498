import path from 'node:path'
import { type EngineEvent, isKeyOf } from '@pelmoria/contract'
import { type AgentJobs, BriefJobs, briefStore, briefWriter, ClaudeJobs } from '../../agent-jobs'
import { SideQuestions } from '../../side-questions'
import type { EngineCore } from '../engine-core'
import type { Claude } from './claude'
import type { Logins } from './logins'
import type { Projects } from './projects'

interface AgentJobNeeds {
  claude: Claude
  logins: Logins
  projects: Projects
}

/** The single questions that the AI is asked beside the work of the conversations' own agents. */
export const createAgentJobs = (core: EngineCore, { claude, logins, projects }: AgentJobNeeds) => {
  const { world, sessions } = core
  const programs = new ClaudeJobs(claude.path, claude.notes)
  const jobs = world.agentJobs ?? (world.startChild ? noProgram : programs)
  const briefStored = briefStore(core.db)
  const briefs = new BriefJobs({
    ...core,
    briefs: briefStored,
    session: (key) => (isKeyOf('project', key) ? sessions().get(key) : undefined),
    projectName: (id) => projects.store.get(id)?.name ?? '',
    write: briefWriter({
      accounts: logins.accounts,
      ownAccountDir: world.userConfigDir,
      folder: path.join(core.dataDir, 'brief'),
      clock: core.clock,
      run: jobs.writeBrief,
    }),
    changed: (key) => sessions().get(key)?.refreshView(),
  })
  const sides = new SideQuestions({ ...core, ask: jobs.askSide })

  return {
    /** What conversations ask of it. */
    forSessions: {
      judgeCode: jobs.judgeCode,
      briefOf: briefStored.briefOf,
      forgetConversation: (key: string) => sides.forget(key),
      saidOutsideTurn: (key: string) => briefs.turnEnded(key),
    },
    briefs,
    sides,
    onEvent: (event: EngineEvent): void => {
      if (event.type === 'turn.ended') briefs.turnEnded(event.sessionKey)
      sides.onEvent(event)
    },
    async stop(): Promise<void> {
      briefs.stop()
      await programs.stop()
    },
  }
}

const nobody = async () => ({ ok: false, error: 'no agent program' }) as const
/** Where the agents are not those of the program, there is nobody to ask. */
const noProgram: AgentJobs = { writeBrief: nobody, askSide: nobody, judgeCode: nobody }
