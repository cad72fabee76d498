import type { CodeModeReason, ModeSetting } from '@pelmoria/contract'

/** The code mode: the person's setting and the actual state. `on` is null until "auto" has decided. */
export interface CodeMode {
  setting: ModeSetting
  on: boolean | null
  /** Why "auto" decided as it did. */
  why?: CodeModeReason
}

/** The database stores the position in this list, counted from 1. */
const REASONS: readonly CodeModeReason[] = [
  'judged',
  'failed',
  'not-person',
  'old-cli',
  'restarted',
  'started',
]
const WORKFLOW_SETTINGS: readonly ModeSetting[] = ['off', 'on', 'auto']
const UNDECIDED = 2

export const workflowFromColumn = (column: number): ModeSetting => WORKFLOW_SETTINGS[column] ?? 'off'

export const codeFromColumns = (mode: number, reason: number): CodeMode => {
  if (mode === UNDECIDED) return { setting: 'auto', on: null }
  const on = mode === 1
  const why = REASONS[reason - 1]
  return why ? { setting: 'auto', on, why } : { setting: on ? 'on' : 'off', on }
}

export const workflowToColumn = (setting: ModeSetting): number => WORKFLOW_SETTINGS.indexOf(setting)

export const codeToColumns = ({ setting, on, why }: CodeMode) => ({
  code_mode: on === null ? UNDECIDED : Number(on),
  code_mode_auto: setting === 'auto' ? REASONS.indexOf(why ?? 'judged') + 1 : 0,
})

/** The mode columns of a new conversation: "auto" and undecided, or off. */
export const newModeColumns = (setting: 'auto' | 'off') => ({
  workflow_mode: workflowToColumn(setting),
  ...codeToColumns({ setting, on: setting === 'auto' ? null : false }),
})
