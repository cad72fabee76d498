import type { AgentJobs } from '../src/agent-jobs'

const refuse = async () => ({ ok: false, error: 'no agent program' }) as const

/** Keeps an engine from running the Claude program for briefs, mail, side questions, the copilot and the code judge. */
export const NO_AGENT_JOBS: AgentJobs = {
  writeBrief: refuse,
  readMail: refuse,
  askSide: refuse,
  askCopilot: refuse,
  judgeCode: refuse,
}
