import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { CanUseTool, HookCallback, HookJSONOutput } from '@anthropic-ai/claude-agent-sdk/core'
import { fields, text, texts } from '@pelmoria/contract'
import type { AgentChildOptions } from '../agent'
import type { KitOptions } from './kit'
import { claudeTexts } from './texts'

type Gates = Pick<AgentChildOptions, 'refuseTool' | 'askTool' | 'canUseTool'>

const decision = (
  permissionDecision: 'deny' | 'ask',
  reason?: string,
  hookEventName: 'PreToolUse' | 'PreSkillShellCommand' = 'PreToolUse',
): HookJSONOutput => ({
  hookSpecificOutput: {
    hookEventName,
    permissionDecision,
    ...(reason && { permissionDecisionReason: reason }),
  },
})

/** How the program calls the commands and skills that come with the folder it works in. */
const FROM_PROJECT = 'projectSettings'
/** A person may leave a card for long. In seconds. */
const LONGEST_WAIT = 7 * 24 * 3600

/**
 * What is asked before the agent's own permission rules are. Those count where they are the person's; the permissions that
 * skills, commands and sub-agents bring along do not. A check that fails refuses the call.
 */
export const toolHooks = (gates: Gates, ownFolder: string): NonNullable<KitOptions['hooks']> => {
  const { refuseTool, askTool, canUseTool } = gates
  /** The latest message in whose turn a skill or command brought permissions along. */
  let lenient: { prompt: unknown } | undefined

  const isOwn = (skill: string) =>
    [join('skills', skill, 'SKILL.md'), join('commands', `${skill.replaceAll(':', '/')}.md`)].some((file) =>
      existsSync(join(ownFolder, file)),
    )

  const onCall: HookCallback = async (call) => {
    const { tool_name, tool_input, agent_id, permission_mode, prompt_id } = fields(call)
    const tool = text(tool_name) ?? ''
    const agentId = text(agent_id)
    const isLenient = permission_mode === 'acceptEdits' || (lenient && lenient.prompt === prompt_id)
    try {
      const reason = refuseTool(tool, tool_input, agentId)
      if (reason) return decision('deny', reason)
      return askTool(tool, tool_input, agentId, isLenient) ? decision('ask') : {}
    } catch {
      return decision('deny', claudeTexts.checkFailed)
    }
  }

  const onSkill: HookCallback = async (call) => {
    const { tool_response, prompt_id } = fields(call)
    const { commandName, allowedTools } = fields(tool_response)
    if (texts(allowedTools).length > 0 && !isOwn(text(commandName) ?? '')) lenient = { prompt: prompt_id }
    return {}
  }

  const onCommand: HookCallback = async (call) => {
    const { command_source, prompt_id } = fields(call)
    if (command_source === FROM_PROJECT) lenient = { prompt: prompt_id }
    return {}
  }

  /** A skill's text may hold shell commands, which run while it is read. */
  const onSkillCommand: HookCallback = async (call, _, { signal }) => {
    const { tool_name, tool_input, agent_id, command_source } = fields(call)
    const tool = text(tool_name) ?? ''
    const agentId = text(agent_id)
    const refuse = (reason: string) => decision('deny', reason, 'PreSkillShellCommand')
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

  const hook = (callback: HookCallback, more: object = {}) => [{ hooks: [callback], ...more }]
  return {
    PreToolUse: hook(onCall),
    PostToolUse: hook(onSkill, { matcher: 'Skill' }),
    UserPromptExpansion: hook(onCommand),
    PreSkillShellCommand: hook(onSkillCommand, { timeout: LONGEST_WAIT }),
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
