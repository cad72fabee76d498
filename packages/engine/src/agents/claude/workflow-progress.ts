/*
 * Turns the loosely typed progress list of a workflow into one event. Entries are sorted by their
 * type into phases and agents, and a field that is missing or unreadable gets a fallback.
 */
import { type Fields, records, text, type WorkflowAgent } from '@pelmoria/contract'
import type { AgentEvent } from '../agent'

const PREVIEW_MAX = 200
const AGENT_FAILED: readonly string[] = ['error', 'refusal', 'watchdog_stall']

const agentState = (state: string | undefined): WorkflowAgent['state'] => {
  if (!state) return 'waiting'
  if (state === 'done') return 'done'
  if (state === 'cancelled') return 'stopped'
  // A state that is not listed as a failure, even an unknown one, counts as running.
  return AGENT_FAILED.includes(state) ? 'failed' : 'running'
}

/**
 * 200 characters pass unchanged; 201 become the first 200 and an ellipsis.
 */
const preview = (result: string): string =>
  result.length > PREVIEW_MAX ? `${result.slice(0, PREVIEW_MAX)}…` : result

const workflowAgent = (item: Fields): WorkflowAgent => {
  const { phaseIndex } = item
  const result = text(item.resultPreview) ?? text(item.error)
  return {
    label: text(item.label) ?? '',
    // The program numbers phases from 1.
    phase: typeof phaseIndex === 'number' && phaseIndex >= 1 ? phaseIndex - 1 : null,
    state: agentState(text(item.state)),
    model: text(item.model) ?? null,
    ...(result && { result: preview(result) }),
  }
}

/** The complete current progress of a workflow. */
export const workflowProgress = (id: string, list: unknown[]): AgentEvent => {
  const items = records(list)
  const agents = items.filter((item) => item.type === 'workflow_agent')
  // Agents without a readable id are left out of agentIds, so its positions need not match those
  // in agents.
  return {
    kind: 'workflow-progress',
    id,
    phases: items
      .filter((item) => item.type === 'workflow_phase')
      .map((item) => ({ title: text(item.title) ?? '' })),
    agents: agents.map(workflowAgent),
    agentIds: agents.flatMap((agent) => text(agent.agentId) ?? []),
  }
}
