/*
 * Draws the button that shows and changes a conversation's workflow mode, in one of two forms.
 * When the view has a `workflowSetting`, a press sends the setting that `NEXT` gives: off leads to
 * auto, auto to on, and on to off. Without one, it is a plain switch that sends the opposite of
 * the current boolean. It keeps no mode of its own, so the look changes only when `view` does.
 */
import type { ModeSetting } from '@pelmoria/contract'
import { useChange } from '../../client/use-change'
import { WorkflowIcon } from '../../kit'
import type { ControlProps } from '../control-props'
import { lacks } from '../lacks'
import { WORKFLOW_COPY } from '../workflows/texts'
import { ModeButton } from './mode-button'
import { NEXT } from './next-setting'

/** Whether the agent may split big work over many agents: never, always, or when it finds it worth it. */
export const WorkflowModeToggle = ({ client, view, onProblem }: ControlProps) => {
  const { busy, change } = useChange(onProblem, () => WORKFLOW_COPY.modeFailed)
  const { key, workflowMode: on, workflowSetting: setting } = view
  // False is a valid mode that still needs its button, so `on` is compared with undefined.
  if (lacks(view, 'workflowMode') || on === undefined) return null
  // An older PC only knows on and off.
  if (!setting) {
    return (
      <ModeButton
        icon={WorkflowIcon}
        role="switch"
        aria-checked={on}
        lit={on}
        label={WORKFLOW_COPY.mode}
        hint={on ? WORKFLOW_COPY.modeOn : WORKFLOW_COPY.modeOff}
        aria-disabled={busy}
        onClick={() => change(() => client.call('session.setWorkflowMode', { key, on: !on }))}
      />
    )
  }
  // The word auto alone leaves open whether the mode is on now, so the label adds it.
  const now = setting === 'auto' ? (on ? WORKFLOW_COPY.nowOn : WORKFLOW_COPY.nowOff) : ''
  return (
    <ModeButton
      icon={WorkflowIcon}
      auto={setting === 'auto'}
      lit={on}
      label={`${WORKFLOW_COPY.mode}: ${WORKFLOW_COPY.setting[setting]}${now}`}
      hint={hintOf(setting, on)}
      aria-disabled={busy}
      onClick={() => change(() => client.call('session.setWorkflowSetting', { key, setting: NEXT[setting] }))}
    />
  )
}

const hintOf = (setting: ModeSetting, on: boolean): string => {
  if (setting === 'auto') return on ? WORKFLOW_COPY.autoOn : WORKFLOW_COPY.autoOff
  return setting === 'on' ? WORKFLOW_COPY.onNext : WORKFLOW_COPY.offNext
}
