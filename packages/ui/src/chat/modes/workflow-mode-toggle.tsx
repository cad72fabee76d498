import type { ModeSetting } from '@pelmoria/contract'
import { useChange } from '../../client/use-change'
import { WorkflowIcon } from '../../kit'
import { UI } from '../../texts'
import type { ControlProps } from '../control-props'
import { lacks } from '../lacks'
import { ModeButton } from './mode-button'
import { NEXT } from './next-setting'

const TEXTS = UI.workflow

/** Whether the agent may split big work over many agents: never, always, or when it finds it worth it. */
export const WorkflowModeToggle = ({ client, view, onProblem }: ControlProps) => {
  const { busy, change } = useChange(onProblem, () => TEXTS.modeFailed)
  const { key, workflowMode: on, workflowSetting: setting } = view
  if (lacks(view, 'workflowMode') || on === undefined) return null
  if (!setting) {
    return (
      <ModeButton
        icon={WorkflowIcon}
        role="switch"
        aria-checked={on}
        lit={on}
        label={TEXTS.mode}
        hint={on ? TEXTS.modeOn : TEXTS.modeOff}
        aria-disabled={busy}
        onClick={() => change(() => client.call('session.setWorkflowMode', { key, on: !on }))}
      />
    )
  }
  const now = setting === 'auto' ? (on ? TEXTS.nowOn : TEXTS.nowOff) : ''
  return (
    <ModeButton
      icon={WorkflowIcon}
      auto={setting === 'auto'}
      lit={on}
      label={`${TEXTS.mode}: ${TEXTS.setting[setting]}${now}`}
      hint={hintOf(setting, on)}
      aria-disabled={busy}
      onClick={() => change(() => client.call('session.setWorkflowSetting', { key, setting: NEXT[setting] }))}
    />
  )
}

const hintOf = (setting: ModeSetting, on: boolean): string => {
  if (setting === 'auto') return on ? TEXTS.autoOn : TEXTS.autoOff
  return setting === 'on' ? TEXTS.onNext : TEXTS.offNext
}
