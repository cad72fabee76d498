import { fields, plainName } from '@pelmoria/contract'
import { clip } from '../../core'
import { batchSteps, desktopCommand } from '../check/desktop-commands'
import { DESKTOP, DESKTOP_ACTIONS } from './desktop-texts'

/** An application or system surface that a desktop call would act on. */
export interface DesktopTarget {
  key: string
  label: string
  /** A warning for the card. */
  note?: string
  /** Consent to this target holds for one call only. */
  once?: boolean
  /** The target is a window of this application. */
  self?: boolean
}

const STEPS_SHOWN = 20

/**
 * The card of a desktop call: where it acts, what it does, and the values that it would put there. Long values and long
 * batches are cut.
 */
export const desktopAsk = (tool: string, input: unknown, targets: readonly DesktopTarget[]): string => {
  const command = desktopCommand(tool) ?? ''
  const place = [...new Set(targets.map(({ label }) => plainName(label)))].join(', ') || DESKTOP.place
  const notes = [...new Set(targets.flatMap(({ note }) => note ?? []))]
  const question = DESKTOP.ask(place, DESKTOP_ACTIONS.get(command) ?? DESKTOP.act)
  if (command !== 'batch') return [question, ...notes, ...details(command, input)].join('\n')

  const steps = batchSteps(input) ?? []
  const lines = steps
    .slice(0, STEPS_SHOWN)
    .map(({ command, args }, index) =>
      [`${index + 1}. ${DESKTOP_ACTIONS.get(command) ?? command}`, ...details(command, args)].join(' · '),
    )
  const more = steps.length > STEPS_SHOWN ? [DESKTOP.more(steps.length - STEPS_SHOWN)] : []
  return [question + DESKTOP.steps(steps.length), ...notes, ...lines, ...more].join('\n')
}

/** One line for each value of the command that the person should see. */
const details = (command: string, args: unknown): string[] => {
  const input = fields(args)
  const onlyFor = (names: string, value: string | undefined) =>
    names.split(' ').includes(command) ? value : undefined

  const values: [label: string, value: string | undefined][] = [
    [DESKTOP.text, clipped(text(input.text))],
    [DESKTOP.value, onlyFor('set_value select', clipped(textOrJson(input.value)))],
    [DESKTOP.keys, text(input.combo)],
    [DESKTOP.position, text(input.xy)],
    [DESKTOP.position, text(input.from_xy)],
    [DESKTOP.position, text(input.to_xy)],
    [DESKTOP.position, input.x === undefined ? undefined : onlyFor('mouse_wheel', `${input.x},${input.y}`)],
    [DESKTOP.windowTitle, onlyFor('focus_window', clipped(text(input.title), 80))],
    [DESKTOP.wholeDisplay, onlyFor('screenshot', textOrJson(input.screen))],
    [DESKTOP.args, onlyFor('launch', clipped(joinedList(input.args)))],
    [DESKTOP.env, onlyFor('launch', clipped(joinedList(input.env)))],
    [DESKTOP.folder, onlyFor('launch', text(input.cwd))],
    [DESKTOP.debugPort, onlyFor('launch', textOrJson(input.cdp))],
    [DESKTOP.file, onlyFor('clipboard_set', text(input.file_url))],
    [DESKTOP.image, onlyFor('clipboard_set', text(input.image))],
    [DESKTOP.saveTo, text(input.output_path)],
    [DESKTOP.saveTo, text(input.out)],
    [DESKTOP.force, input.force === true ? '' : undefined],
  ]
  return values.flatMap(([label, value]) => (value === undefined ? [] : [label + value]))
}

const text = (value: unknown) => (typeof value === 'string' ? value : undefined)
const textOrJson = (value: unknown) => text(value) ?? JSON.stringify(value)
const joinedList = (value: unknown) =>
  Array.isArray(value) && value.length > 0 ? value.join(' ') : undefined
const clipped = (value: string | undefined, length = 400) => value && clip(value, length)
