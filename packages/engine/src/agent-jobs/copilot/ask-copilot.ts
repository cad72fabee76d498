import { askOnce, type OneShotProgram } from '../../agents'
import type { SecretPaths } from '../../approvals'
import { answerOf, type JobAnswer } from '../job-answer'
import { COPILOT_SECRET_DENY, COPILOT_TOOLS, copilotToolGate } from './copilot-gate'

const MAX_TURNS = 8
const COPILOT_TIMEOUT_MS = 120_000

export interface CopilotRun {
  /** The text from `buildCopilotPrompt`. */
  prompt: string
  /** The only folder that the copilot may read. */
  cwd: string
  accountDir: string
}

type CopilotAnswer = JobAnswer<{ text: string }>

/** Answers a question that came up in a meeting. */
export const askCopilot = (
  run: CopilotRun,
  program: OneShotProgram,
  secrets: SecretPaths,
): Promise<CopilotAnswer> =>
  askOnce<CopilotAnswer>(
    {
      ...run,
      options: {
        tools: COPILOT_TOOLS,
        settingSources: [],
        settings: {
          disableAllHooks: true,
          // By default the program allows reads inside its folder without asking. With "ask", each one reaches
          // `decide`.
          permissions: { deny: COPILOT_SECRET_DENY, ask: COPILOT_TOOLS },
        },
        maxTurns: MAX_TURNS,
      },
      decide: copilotToolGate(run.cwd, secrets),
      limitMs: COPILOT_TIMEOUT_MS,
    },
    program,
    // Only the last text is the answer; earlier ones were written between tool calls.
    (end) => answerOf({ ...end, said: end.said.slice(-1) }),
  )
