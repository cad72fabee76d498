import { type Fields, fields, records, text, texts } from '@pelmoria/contract'
import type { AgentEvent } from '../agent'
import { claudeTexts } from './texts'
import { workflowProgress } from './workflow-progress'

const MAX_COMMANDS = 500

const initEvents = (message: Fields): AgentEvent[] => {
  const providerSessionId = text(message.session_id)
  if (!providerSessionId) return []
  const { mcp_servers: servers, tools, slash_commands: commands } = message
  return [
    {
      kind: 'init',
      providerSessionId,
      ...(Array.isArray(servers) && {
        servers: records(servers).flatMap((server) => {
          const name = text(server.name)
          return name ? { name, status: text(server.status) ?? 'unknown' } : []
        }),
      }),
      ...(Array.isArray(tools) && { tools: texts(tools) }),
      ...(Array.isArray(commands) && { commands: texts(commands).slice(0, MAX_COMMANDS) }),
    },
  ]
}

/**
 * The running background tasks. Leaves out `ambient` ones, such as watchers for live updates, which are no activity.
 */
const backgroundTasks = (tasks: unknown): AgentEvent[] => {
  if (!Array.isArray(tasks)) return []
  const own = records(tasks).filter((task) => task.ambient !== true)
  return [{ kind: 'background', ids: own.flatMap((task) => text(task.task_id) ?? []) }]
}

/** After the context was shortened there may be no further answer for a long time, so report the new size now. */
const compacted = (metadata: unknown): AgentEvent[] => {
  const { post_tokens: tokens } = fields(metadata)
  return Number.isFinite(tokens) ? [{ kind: 'context', tokens: tokens as number }] : []
}

const taskStarted = (id: string, message: Fields): AgentEvent[] => {
  if (message.ambient === true) return []
  const description = text(message.description) ?? ''
  if (message.task_type === 'local_agent') {
    const providerSessionId = text(message.session_id)
    return [
      {
        kind: 'subagent-started',
        id,
        title: description,
        agentType: text(message.subagent_type) ?? null,
        prompt: text(message.prompt) ?? '',
        ...(providerSessionId && { providerSessionId }),
      },
    ]
  }
  if (message.task_type === 'local_workflow') {
    const runId = text(message.run_id) ?? null
    return [{ kind: 'workflow-started', id, runId, name: text(message.workflow_name) ?? '', description }]
  }
  return []
}

const taskEnd = (status: unknown) =>
  status === 'completed' ? 'done' : status === 'failed' ? 'failed' : 'stopped'

/** Events for the program's messages about itself and its background tasks. */
export const systemEvents = (message: Fields): AgentEvent[] => {
  const { subtype, state } = message
  if (subtype === 'init') return initEvents(message)
  if (subtype === 'session_state_changed') {
    return state === 'running' || state === 'idle' ? [{ kind: state }] : []
  }
  if (subtype === 'background_tasks_changed') return backgroundTasks(message.tasks)
  if (subtype === 'compact_boundary') return compacted(message.compact_metadata)

  if (subtype === 'api_retry') {
    // Without a network the program retries for minutes. One failed attempt is common, so only the second one is shown.
    const isLineDown = message.error_status === null && message.attempt === 2
    return isLineDown ? [{ kind: 'activity', text: claudeTexts.retrying }] : []
  }

  const id = text(message.task_id)
  if (!id) return []
  if (subtype === 'task_started') return taskStarted(id, message)
  if (subtype === 'task_notification')
    return [{ kind: 'subagent-ended', id, status: taskEnd(message.status) }]
  const progress = message.workflow_progress
  return subtype === 'task_progress' && Array.isArray(progress) ? [workflowProgress(id, progress)] : []
}
