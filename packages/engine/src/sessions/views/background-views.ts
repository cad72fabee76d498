/*
 * Turns stored rows of sub-agents and workflows into views. Both kinds pass the same check of
 * their status against the live child, and a workflow's agents follow the result. The tables are
 * only read, so a row left as running keeps that status and is corrected at each reading.
 */
import type {
  BackgroundStatus,
  SubagentView,
  WorkflowAgent,
  WorkflowProgress,
  WorkflowView,
} from '@pelmoria/contract'
import type { SessionTables, SubagentRow, WorkflowRow } from '../tables'

/** A sub-agent's view with the fields that its own screen needs. */
export interface Subagent extends SubagentView {
  providerSessionId: string | null
  prompt: string
}

/** A task counts as stopped when its child has ended, even if a crash left it as running in the table. */
const shownStatus = (
  { status, child_id }: SubagentRow | WorkflowRow,
  liveChild: string | null,
): BackgroundStatus =>
  status === 'running' && (liveChild === null || child_id !== liveChild) ? 'stopped' : status

export const toSubagent = (row: SubagentRow, liveChild: string | null): Subagent => ({
  id: row.id,
  title: row.title,
  agentType: row.agent_type,
  status: shownStatus(row, liveChild),
  startedAt: row.started_at,
  providerSessionId: row.provider_session_id,
  prompt: row.prompt,
})

export const subagentsOf = (
  background: SessionTables['background'],
  key: string,
  liveChild: string | null,
): SubagentView[] =>
  background.subagents(key).map((row) => {
    // Copies the fields by name to keep the prompt and the provider's session id out of the list.
    // A new field must be added here too before the list has it.
    const { id, title, agentType, status, startedAt } = toSubagent(row, liveChild)
    return { id, title, agentType, status, startedAt }
  })

/**
 * Null and broken JSON both end as two empty lists. The fields are checked separately, so
 * `{"phases": [], "agents": 5}` keeps its phases and gets an empty list of agents.
 */
const progressOf = (json: string | null): WorkflowProgress => {
  let progress: Partial<WorkflowProgress> | null = null
  try {
    progress = JSON.parse(json ?? 'null')
  } catch {
    // Invalid progress is left out.
  }
  const { phases, agents } = progress ?? {}
  return { phases: Array.isArray(phases) ? phases : [], agents: Array.isArray(agents) ? agents : [] }
}

const asStopped = (agent: WorkflowAgent): WorkflowAgent =>
  agent.state === 'running' || agent.state === 'waiting' ? { ...agent, state: 'stopped' } : agent

const toView = (row: WorkflowRow, liveChild: string | null): WorkflowView => {
  // Use this status below, not `row.status`: a row stored as running for child "a" is stopped once
  // "b" is the live child, and its waiting agents must then show as stopped too.
  const status = shownStatus(row, liveChild)
  const { phases, agents } = progressOf(row.progress)
  return {
    id: row.id,
    name: row.name,
    description: row.description,
    status,
    startedAt: row.started_at,
    endedAt: row.ended_at,
    phases,
    agents: status === 'stopped' ? agents.map(asStopped) : agents,
  }
}

export const workflowsOf = (
  background: SessionTables['background'],
  key: string,
  liveChild: string | null,
): WorkflowView[] => background.workflows(key).map((row) => toView(row, liveChild))
