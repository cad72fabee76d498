import type { ModeSetting } from '@pelmoria/contract'
import { PROVIDER_COPY } from '../../agents'
import type { SessionState } from '../state/session-state'
import { workflowToColumn } from './mode-columns'
import { MODE_COPY } from './texts'

/** The person's choice. Under "auto" the agent begins without the mode and turns it on for big work. */
export const setWorkflowSetting = async (session: SessionState, setting: ModeSetting): Promise<void> => {
  if (session.lacks('workflowMode')) throw new Error(PROVIDER_COPY.claudeOnly(MODE_COPY.workflow))
  const intoAuto = setting === 'auto' && session.workflowSetting !== 'auto'
  await changeWorkflow(session, setting, !intoAuto && session.workflowAutoOn, 'person')
}

/** Sets the mode, for the agent at work too. `autoOn` is what the agent chose under "auto". */
export const changeWorkflow = async (
  session: SessionState,
  setting: ModeSetting,
  autoOn: boolean,
  by: 'person' | 'ai',
): Promise<void> => {
  const { child, workflowOn: wasOn, workflowSetting: oldSetting, workflowAutoOn: oldAutoOn } = session
  const isSet = () => session.workflowSetting === setting && session.workflowAutoOn === autoOn
  if (isSet()) return
  store(session, setting, autoOn)
  const on = session.workflowOn
  if (on !== wasOn) {
    try {
      await child?.setWorkflowMode?.(on)
    } catch (error) {
      session.log('workflow.mode-failed', { on, error: String(error) })
      // An agent that has gone meanwhile makes way for one that begins with the new mode.
      if (session.child === child && isSet()) {
        store(session, oldSetting, oldAutoOn)
        throw new Error('workflow mode refused by Claude Code')
      }
    }
  }
  session.log('workflow.mode', { setting, on, by })
  session.refreshView()
}

const store = (session: SessionState, setting: ModeSetting, autoOn: boolean): void => {
  session.deps.tables.sessions.setWorkflow(session.key, workflowToColumn(setting), autoOn)
  session.workflowSetting = setting
  session.workflowAutoOn = autoOn
}
