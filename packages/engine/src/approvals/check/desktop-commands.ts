import { fields, parseJson } from '@pelmoria/contract'
import { textField } from './tool-input'

const DESKTOP_TOOL = 'mcp__pelmoria-desktop__desktop_'

const READ = new Set(
  (
    'snapshot find get is screenshot list_surfaces list_windows list_displays list_apps list_notifications wait ' +
    'status version skills_list skills_get skills_path session_list trace_show permissions'
  ).split(' '),
)

interface DesktopStep {
  command: string
  args: Record<string, unknown>
}

/** The command of a desktop tool; null for any other tool. */
export const desktopCommand = (tool: string): string | null =>
  tool.startsWith(DESKTOP_TOOL) ? tool.slice(DESKTOP_TOOL.length) : null

/** The steps of a batch; null if they cannot be parsed, so that such a batch never counts as harmless. */
export const batchSteps = (input: unknown): DesktopStep[] | null => {
  const steps = parseJson(textField(input, 'commands_json'))
  if (!Array.isArray(steps) || steps.length === 0) return null
  const read = steps.map((step) => ({
    command: textField(step, 'command'),
    args: fields(fields(step).args),
  }))
  if (!read.every(({ command }) => /^[a-z][a-z-]*$/.test(command))) return null
  return read.map(({ command, args }) => ({ command: command.replaceAll('-', '_'), args }))
}

/** Whether a desktop command only reads the screen. */
export const commandReads = (command: string, args: unknown): boolean => {
  if (command === 'batch') {
    const steps = batchSteps(args)
    return steps?.every((step) => step.command !== 'batch' && commandReads(step.command, step.args)) ?? false
  }
  const { output_path: saves, request, guide } = fields(args)
  if (command === 'screenshot' && saves !== undefined) return false
  if (command === 'permissions' && (request === true || guide === true)) return false
  return READ.has(command)
}

/** The key of a combination such as "ctrl+v", and the modifiers held with it. */
export const keyCombo = (combo: string) => {
  const modifiers = combo.toLowerCase().replace(/\s/g, '').split('+')
  const key = modifiers.pop() ?? ''
  return { key, modifiers, has: (...names: string[]) => names.some((name) => modifiers.includes(name)) }
}

/** Whether the keys confirm or delete something, or close an application. */
export const dangerousKeys = (combo: string): boolean => {
  const { key, has } = keyCombo(combo)
  return (
    ['return', 'enter'].includes(key) ||
    (['q', 'delete', 'backspace'].includes(key) && has('cmd', 'command', 'meta')) ||
    (key === 'f4' && has('alt')) ||
    (key === 'delete' && has('shift'))
  )
}
