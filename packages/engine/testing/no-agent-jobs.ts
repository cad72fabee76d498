import type { AgentJobs } from '../src/agent-jobs'

const refuse = async () => ({ ok: false, error: 'no agent program' }) as const

/**
 * Prevents an engine from running the Claude program for briefs, mail, business cards, side questions, the copilot and
 * the code judge.
 */
export const NO_AGENT_JOBS: AgentJobs = {
  writeBrief: refuse,
  readMail: refuse,
  readCard: refuse,
  askSide: refuse,
  askCopilot: refuse,
  judgeCode: refuse,
}
