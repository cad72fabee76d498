import type { CanUseTool, HookCallback, HookJSONOutput } from '@anthropic-ai/claude-agent-sdk/core'
import { fields, text } from '@pelmoria/contract'
import type { AgentChildOptions } from '../agent'
import { claudeTexts } from './texts'

const decision = (permissionDecision: 'deny' | 'ask', reason?: string): HookJSONOutput => ({
  hookSpecificOutput: {
    hookEventName: 'PreToolUse',
    permissionDecision,
    ...(reason && { permissionDecisionReason: reason }),
  },
})

/** Sees every tool call before the agent's own permission rules do. A check that fails refuses the call. */
export const toolHook =
  ({ refuseTool, askTool }: Pick<AgentChildOptions, 'refuseTool' | 'askTool'>): HookCallback =>
  async (call) => {
    if (call.hook_event_name !== 'PreToolUse') return {}
    const { tool_name, tool_input, agent_id } = fields(call)
    const tool = text(tool_name) ?? ''
    const agentId = text(agent_id)
    try {
      const reason = refuseTool(tool, tool_input, agentId)
      if (reason) return decision('deny', reason)
      return askTool(tool, tool_input, agentId) ? decision('ask') : {}
    } catch {
      return decision('deny', claudeTexts.checkFailed)
    }
  }

/** Hands every call that needs consent to the conversation. */
export const permissionCallback =
  (canUseTool: AgentChildOptions['canUseTool']): CanUseTool =>
  async (tool, input, { signal, agentID }) => {
    const answer = await canUseTool(tool, input, signal, agentID)
    return answer.behavior === 'allow'
      ? { behavior: 'allow', updatedInput: fields('updatedInput' in answer ? answer.updatedInput : input) }
      : { behavior: 'deny', message: answer.message }
  }
