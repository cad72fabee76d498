/*
 * Sets up the single questions to the AI and the features built on them: briefs, side questions,
 * and the reading of mails and cards. One set of jobs is the default, and the world can replace
 * the whole set or single jobs. Events of the engine flow in through `onEvent`, where the end of a
 * turn leads to a brief. Shutdown has two parts: `stop` ends the briefs, `endPrograms` the
 * programs.
 */
import { mkdirSync } from 'node:fs'
import path from 'node:path'
import { type CardImage, isKeyOf } from '@pelmoria/contract'
import {
  type AgentJobs,
  type AskedAside,
  BriefJobs,
  briefStore,
  briefWriter,
  ClaudeJobs,
  type MailAnswer,
  type MailInput,
} from '../../agent-jobs'
import type { Area } from '../../area'
import type { CardAnswer } from '../../business-cards'
import type { Core } from '../../core'
import type { SessionManager, SessionManagerDeps } from '../../sessions'
import { SideQuestions } from '../../side-questions'
import type { BaseNeeds } from './base-needs'
import type { Claude } from './claude'

interface AgentJobNeeds extends BaseNeeds {
  claude: Claude
  /**
   * A function, because the session manager takes `forSessions` from here and so cannot exist yet
   * when the jobs are created.
   */
  getSessions(): SessionManager
}

/** Single questions to the AI, outside the conversations' own agents. */
export interface Jobs {
  forSessions: Pick<SessionManagerDeps, 'judgeCode' | 'briefOf' | 'saidOutsideTurn'>
  briefs: BriefJobs
  sides: SideQuestions
  /** Uses the assistant's current login. */
  readMail(input: MailInput): Promise<MailAnswer>
  /** Uses the assistant's current login. */
  readCard(request: { image: CardImage; cwd: string }): Promise<CardAnswer>
  askCopilot: AgentJobs['askCopilot']
  /**
   * Ends the programs that answer these questions. Call this together with the session manager's `stop`, not earlier: a
   * message that waits for such an answer would start an agent.
   */
  endPrograms(): Promise<void>
}

export const createAgentJobs = (core: Core, { world, stores, claude, getSessions }: AgentJobNeeds) => {
  // Created even if the world brings its own jobs, so `endPrograms` has something to stop in
  // either case.
  const programs = new ClaudeJobs(claude.path, claude.notes)
  const jobs = world.agentJobs ?? programs
  const stored = briefStore(core.db)
  const briefs = new BriefJobs({
    ...core,
    briefs: stored,
    // Other keys, such as the assistant's, give undefined here even if their conversation exists.
    session: (key) => (isKeyOf('project', key) ? getSessions().get(key) : undefined),
    projectName: (id) => stores.projects.get(id)?.name ?? '',
    write:
      world.briefWriter ??
      briefWriter({
        accounts: stores.accounts,
        ownAccountDir: world.userConfigDir,
        folder: path.join(core.dataDir, 'brief'),
        clock: core.clock,
        run: jobs.writeBrief,
      }),
    // The conversation may be gone by the time its brief changes; then there is nothing to
    // refresh.
    changed: (key) => getSessions().get(key)?.refreshView(),
  })
  // Passed as a function, so the job learns whether the folder is agreed to at the moment it asks.
  const askSide = (question: AskedAside) =>
    jobs.askSide({ ...question, isAgreed: () => stores.folderTrust.isAgreed(question.cwd) })
  const sideQuestions = new SideQuestions({ ...core, ask: world.askSide ?? askSide })
  /** Lets the AI summarise a mail and draft a reply, with the assistant's login. */
  const readMail = (input: MailInput) => {
    const cwd = path.join(core.dataDir, 'mail')
    // Does nothing if the folder exists, so it can run before each mail.
    mkdirSync(cwd, { recursive: true })
    return jobs.readMail({ input, cwd, accountDir: getSessions().zun.accountDir })
  }

  // For the code judge, null and undefined differ: null switches judging off, undefined falls back
  // to the job.
  return {
    forSessions: {
      judgeCode: world.codeJudge === null ? undefined : (world.codeJudge ?? jobs.judgeCode),
      briefOf: stored.briefOf,
      // Words said outside a turn make the brief outdated just as a turn does, so they take the
      // same path.
      saidOutsideTurn: (key) => briefs.turnEnded(key),
    },
    briefs,
    sides: sideQuestions,
    readMail: world.mailReader ?? readMail,
    readCard: (request) =>
      (world.cardsClaude ?? jobs.readCard)({ ...request, accountDir: getSessions().zun.accountDir }),
    askCopilot: world.askCopilot ?? jobs.askCopilot,
    endPrograms: () => programs.stop(),
    sessionHooks: { forgetConversation: (key) => sideQuestions.forget(key) },
    onEvent(event): void {
      if (event.type === 'turn.ended') briefs.turnEnded(event.sessionKey)
      sideQuestions.onEvent(event)
    },
    stop: () => briefs.stop(),
  } satisfies Area & Jobs
}
