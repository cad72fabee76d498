import type { ModeSetting } from '@pelmoria/contract'
import { PROVIDER_COPY } from '../../agents'
import type { SessionState } from '../state/session-state'
import { MODE_COPY } from './texts'

/** Sets the person's choice. With "auto" the agent starts without the mode and turns it on itself for large work. */
export const setWorkflowSetting = async (session: SessionState, setting: ModeSetting): Promise<void> => {
  if (session.lacks('workflowMode')) throw new Error(PROVIDER_COPY.claudeOnly(MODE_COPY.workflow))
  const isChangeToAuto = setting === 'auto' && session.record.workflowSetting !== 'auto'
  await changeWorkflow(session, setting, !isChangeToAuto && session.record.workflowAutoOn, 'person')
}

/** Sets the mode, also for a running agent. `autoOn` is the agent's own choice under "auto". */
export const changeWorkflow = async (
  session: SessionState,
  setting: ModeSetting,
  autoOn: boolean,
  by: 'person' | 'ai',
): Promise<void> => {
  const { child, record, workflowOn: wasOn } = session
  const { workflowSetting: oldSetting, workflowAutoOn: oldAutoOn } = record
  const isSet = () => record.workflowSetting === setting && record.workflowAutoOn === autoOn
  if (isSet()) return
  record.setWorkflow(setting, autoOn)
  const on = session.workflowOn
  if (on !== wasOn) {
    try {
      await child?.setWorkflowMode?.(on)
    } catch (error) {
      session.log('workflow.mode-failed', { on, error: String(error) })
      // If the agent has ended meanwhile, the next one starts with the new mode, so nothing has failed.
      if (session.child === child && isSet()) {
        record.setWorkflow(oldSetting, oldAutoOn)
        throw new Error('workflow mode refused by Claude Code')
      }
    }
  }
  session.log('workflow.mode', { setting, on, by })
  session.refreshView()
}
