import type { ClaimDeps, ClaimOutcome, LoginIdentity, UsageRead } from '../accounts'
import type { AgentJobs, BriefAnswer, BriefInput, MailAnswer, MailInput } from '../agent-jobs'
import type {
  AgentChildOptions,
  AgentHandle,
  MemoryReading,
  ProviderStatus,
  startAcpChild,
  startCodexChild,
} from '../agents'
import type { CheckDefinition, GitRun } from '../checks'
import type { Runner } from '../harness'
import type { RunResult, Start } from '../process'
import type { GhApi } from '../setup'
import type { LoginChild, startGateway } from '../tool-servers'

/** Built-in parts of the engine that can be replaced. Each member replaces only the part that it names. */
export interface Replacements {
  /** Starts an agent on Claude. */
  startChild?(options: AgentChildOptions): AgentHandle
  startCodex?: typeof startCodexChild
  startGemini?: typeof startAcpChild
  /** The machine's memory. It limits the number of agents. */
  memory?(): MemoryReading
  /** Reads the transcript of a sub-agent. */
  subagentMessages?(providerSessionId: string, id: string): Promise<unknown>

  providers?: ProviderStatus
  /** Start the programs that report the status of Codex and Gemini. */
  codexSpawn?: Start
  geminiSpawn?: Start

  /**
   * The one-shot runs of the Claude program. The members from `askSide` to `mailReader` replace single ones, and take
   * precedence.
   */
  agentJobs?: AgentJobs
  askSide?: AgentJobs['askSide']
  askCopilot?: AgentJobs['askCopilot']
  /** Finds out whether a conversation begins with code work. Null turns this off. */
  codeJudge?: AgentJobs['judgeCode'] | null
  briefWriter?(input: BriefInput, context: { accountId: string | null }): Promise<BriefAnswer>
  cardsClaude?: AgentJobs['readCard']
  mailReader?(input: MailInput): Promise<MailAnswer>

  /** Returns the account to which a credentials file belongs. */
  identity?(credentials: string): Promise<LoginIdentity | null>
  usage?(credentials: string): Promise<UsageRead>
  resetCoupon?(credentials: string, week: Pick<ClaimDeps, 'triedFor' | 'claiming'>): Promise<ClaimOutcome>
  /** Signs in a new account; returns a temporary folder with its credentials. */
  login?(): Promise<string>
  /** Makes the Claude program show the person's own account again. */
  restoreDisplay?(): Promise<string>

  startGateway?: typeof startGateway
  /** Runs the Claude program to add or remove a tool server. */
  mcpCli?(args: string[], cwd: string): Promise<RunResult>
  /** Starts the child that signs in to a tool server. */
  startMcpAuth?(cwd: string, accountDir: string): LoginChild

  /** Replaces the built-in checks. PELMORIA_CHECKS=0 removes them; automations still run. */
  checks?: CheckDefinition[]
  /** Runs git for the short status of a folder. */
  gitRun?: GitRun
  /** How often the mail autopilot looks for new mail; the demo sets it with PELMORIA_MAIL_POLL_MS. */
  mailPollMs?: number

  gh?: GhApi
  /** Runs the programs that the harness uses. */
  toolRun?: Runner
  /** Runs the programs that the setup uses. */
  setupRun?: Runner
  /** Whether the person is signed in to the Claude program; null if unknown. */
  ownLogin?(): Promise<boolean | null>
}
