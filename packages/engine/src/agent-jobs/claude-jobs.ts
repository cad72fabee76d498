import type { OneShotProgram, ProgramNotes } from '../agents'
import type { SecretPaths } from '../approvals'
import { type BriefRun, writeBriefWithClaude } from './briefs/write-brief'
import { type CardRun, readCardWithClaude } from './card-reader/read-card'
import { type CodeQuestion, judgeCodeWithClaude } from './code-judge'
import { askCopilot, type CopilotRun } from './copilot/ask-copilot'
import { type MailRun, readMailWithClaude } from './mail-reader/read-mail'
import { type AskedAside, askSide } from './side-question'

/** One-shot questions of the engine to the Claude program. */
export class ClaudeJobs {
  private readonly stopping = new AbortController()
  private readonly running = new Set<Promise<unknown>>()

  /** `claudePath` returns the program's path, and throws while the program is missing. */
  constructor(
    private readonly claudePath: () => string,
    private readonly notes?: ProgramNotes,
    /** Replaces the time limit of every question. */
    private readonly limitMs?: number,
  ) {}

  readonly writeBrief = (brief: BriefRun) => this.run((program) => writeBriefWithClaude(brief, program))
  readonly readMail = (mail: MailRun) => this.run((program) => readMailWithClaude(mail, program))
  readonly readCard = (card: CardRun) => this.run((program) => readCardWithClaude(card, program))
  readonly askSide = (question: AskedAside) => this.run((program) => askSide(question, program))
  readonly askCopilot = (run: CopilotRun, secrets: SecretPaths) =>
    this.run((program) => askCopilot(run, program, secrets))
  readonly judgeCode = (question: CodeQuestion) =>
    this.run((program) => judgeCodeWithClaude(question, program))

  /** Resolves when all its programs have ended. */
  async stop(): Promise<void> {
    this.stopping.abort()
    await Promise.all(this.running)
  }

  private async run<Answer>(ask: (program: OneShotProgram) => Promise<Answer>): Promise<Answer> {
    const { notes, limitMs } = this
    const answer = ask({ claudePath: this.claudePath(), notes, limitMs, signal: this.stopping.signal })
    this.running.add(answer)
    try {
      return await answer
    } finally {
      this.running.delete(answer)
    }
  }
}

/** The one-shot runs of the Claude program that other areas may request. Tests replace them. */
export type AgentJobs = Pick<
  ClaudeJobs,
  'writeBrief' | 'readMail' | 'readCard' | 'askSide' | 'askCopilot' | 'judgeCode'
>
