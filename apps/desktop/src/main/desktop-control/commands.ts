// Which input and which target each command of the control program needs.
import type { Fields } from '@pelmoria/contract'
import type { DesktopTarget } from '@pelmoria/engine'
import { SYSTEM_LABELS } from './texts'

type SystemArea = keyof typeof SYSTEM_LABELS

const wordSet = (words: string) => new Set(words.split(' '))

const NOTIFICATION_COMMANDS = 'dismiss_notification dismiss_all_notifications notification_action'

const PHYSICAL = wordSet(
  `double_click triple_click hover drag mouse_move mouse_click mouse_down mouse_up mouse_wheel ${NOTIFICATION_COMMANDS}`,
)
const PHYSICAL_ON_WINDOWS = wordSet('type right_click focus open_system_surface')

const NEED_TARGET = wordSet(
  'press key_down key_up snapshot find list_surfaces focus_window resize_window move_window minimize maximize restore close_app',
)
const WAIT_CONDITIONS = ['text', 'element', 'menu', 'menu_closed', 'value', 'predicate', 'count', 'action']
const NAMING_FIELDS = ['app', 'window_id', 'ref_id', 'root', 'element', 'title', 'screen']
/** The fields from which a target is read, except the `x` and `y` of "mouse_wheel". */
const TARGET_FIELDS = [...NAMING_FIELDS, 'from', 'to', 'xy', 'from_xy', 'to_xy']

export const CLICK_LIKE = wordSet(
  'click double_click triple_click select toggle check uncheck notification_action',
)

const SYSTEM_COMMANDS: [SystemArea, Set<string>][] = [
  ['clipboard', wordSet('clipboard_get clipboard_set clipboard_clear')],
  ['notifications', wordSet(NOTIFICATION_COMMANDS)],
  ['surface', wordSet('open_system_surface')],
  [
    'agent-desktop',
    wordSet(
      'permissions session_start session_end session_gc cursor_overlay_enable cursor_overlay_disable trace_export',
    ),
  ],
]

export const isGiven = (value: unknown): boolean => value !== undefined && value !== null

/**
 * Whether the command needs the real pointer or keyboard. Only the "headed" instance of the control program uses them.
 */
export const needsRealInput = (command: string, platform: NodeJS.Platform): boolean =>
  PHYSICAL.has(command) || (platform === 'win32' && PHYSICAL_ON_WINDOWS.has(command))

export const takesWholeDisplay = (command: string, args: Fields): boolean =>
  command === 'screenshot' && isGiven(args.screen)

/** Whether the command acts on the focused window unless it names another one. */
export const needsTarget = (command: string, args: Fields): boolean => {
  if (command === 'screenshot') return !isGiven(args.screen)
  if (command === 'wait') return WAIT_CONDITIONS.some((field) => isGiven(args[field]))
  return NEED_TARGET.has(command)
}

export const namesTarget = (args: Fields): boolean =>
  NAMING_FIELDS.map((field) => args[field]).some((value) =>
    typeof value === 'string' ? value.trim() !== '' : isGiven(value),
  )

/** The first field that names a target although the command's tool does not accept that field. */
export const strayField = (args: Fields, accepted: string[] | undefined): string | undefined =>
  accepted && TARGET_FIELDS.find((field) => isGiven(args[field]) && !accepted.includes(field))

export const writesFile = (command: string, args: Fields): boolean =>
  command === 'screenshot'
    ? isGiven(args.output_path)
    : ['trace_export', 'clipboard_get'].includes(command) && isGiven(args.out)

/** Whether a launch has more than the application's name. With arguments or variables it could run anything. */
export const launchesWithExtras = (command: string, { args, env, cwd, cdp }: Fields): boolean =>
  command === 'launch' &&
  ([args, env].some((list) => Array.isArray(list) && list.length > 0) || isGiven(cwd) || isGiven(cdp))

/** The keys that the command presses, if it presses any. */
export const comboOf = (command: string, { combo }: Fields): string | undefined =>
  (command === 'press' || command === 'key_down') && typeof combo === 'string' ? combo : undefined

export const systemTarget = (area: SystemArea): DesktopTarget => ({
  key: `system:${area}`,
  label: SYSTEM_LABELS[area],
})

export const systemTargetOf = (command: string): DesktopTarget | undefined => {
  const [area] = SYSTEM_COMMANDS.find(([, commands]) => commands.has(command)) ?? []
  return area && systemTarget(area)
}
