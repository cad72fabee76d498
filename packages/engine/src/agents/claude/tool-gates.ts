import type { CanUseTool, HookCallback, HookJSONOutput } from '@anthropic-ai/claude-agent-sdk/core'
import { fields, text } from '@pelmoria/contract'
import type { AgentChildOptions } from '../agent'
import type { KitOptions } from './kit'
import { claudeTexts } from './texts'

type Gates = Pick<AgentChildOptions, 'refuseTool' | 'askTool' | 'canUseTool'>

type Asked = 'PreToolUse' | 'PreSkillShellCommand'

const decision = (
  permissionDecision: 'allow' | 'deny',
  more: object = {},
  hookEventName: Asked = 'PreToolUse',
): HookJSONOutput => ({ hookSpecificOutput: { hookEventName, permissionDecision, ...more } })

const refusal = (permissionDecisionReason: string, event?: Asked): HookJSONOutput =>
  decision('deny', { permissionDecisionReason }, event)

/** How the program calls the commands and skills that come with the folder it works in. */
const FROM_PROJECT = 'projectSettings'
/** A person may leave a card for long; a timer takes no more than 24 days. In seconds. */
const LONGEST_WAIT = 24 * 24 * 3600

/**
 * The person is asked before the agent program decides, since it lets through whatever any settings, hook, skill or
 * sub-agent allows, and those may come with the project. While a card of the program's own waits, a hook may even answer
 * for the person. A check that fails refuses the call.
 */
export const toolGates = ({
  refuseTool,
  askTool,
  canUseTool,
}: Gates): Required<Pick<KitOptions, 'hooks' | 'canUseTool'>> => {
  /** Allowed calls. The program may ask about one again, for its settings or a file that it guards itself. */
  const allowed = new Set<string | undefined>()
  const ask = permissionCallback(canUseTool)

  const onCall: HookCallback = async (call, id, { signal }) => {
    const { tool_name, tool_input, agent_id } = fields(call)
    const tool = text(tool_name) ?? ''
    const agentId = text(agent_id)
    try {
      const reason = refuseTool(tool, tool_input, agentId)
      if (reason) return refusal(reason)
      if (!askTool(tool, tool_input, agentId)) return {}
      const answer = await canUseTool(tool, tool_input, signal, agentId)
      if (answer.behavior === 'deny') return refusal(answer.message)
      allowed.add(id)
      return decision('allow', 'updatedInput' in answer ? { updatedInput: answer.updatedInput } : {})
    } catch {
      return refusal(claudeTexts.checkFailed)
    }
  }

  /** A skill's text may hold shell commands, which run while it is read. */
  const onSkillCommand: HookCallback = async (call, _, { signal }) => {
    const { tool_name, tool_input, agent_id, command_source } = fields(call)
    const tool = text(tool_name) ?? ''
    const agentId = text(agent_id)
    const refuse = (reason: string) => refusal(reason, 'PreSkillShellCommand')
    try {
      const stops = refuseTool(tool, tool_input, agentId) || askTool(tool, tool_input, agentId)
      if (command_source !== FROM_PROJECT && !stops) return {}
      const answer = await canUseTool(tool, tool_input, signal, agentId)
      if (answer.behavior === 'deny') return refuse(answer.message)
      return 'updatedInput' in answer ? refuse(claudeTexts.edited) : {}
    } catch {
      return refuse(claudeTexts.checkFailed)
    }
  }

  const hook = (callback: HookCallback) => [{ hooks: [callback], timeout: LONGEST_WAIT }]
  return {
    hooks: { PreToolUse: hook(onCall), PreSkillShellCommand: hook(onSkillCommand) },
    canUseTool: async (tool, input, call) =>
      allowed.has(call.toolUseID) ? { behavior: 'allow', updatedInput: input } : ask(tool, input, call),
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
