/*
 * Answers an agent that asks for the modes of its conversation or wants to change them. A request
 * with neither field only reads the state. Otherwise the values are checked together, and workflow
 * mode is switched only if nothing was refused and its setting is 'auto'. Code mode cannot be
 * changed here.
 */
import { fields } from '@pelmoria/contract'
import { PROVIDER_COPY } from '../../agents'
import type { ModesAnswer } from '../conversation'
import type { SessionState } from '../state/session-state'
import { codeLabel, MODE_COPY, MODES_COPY } from './texts'
import { changeWorkflow } from './workflow-mode'

const SESSION_MODES = 'mcp__pelmoria-modes__session_modes'

export const agentModes = async (session: SessionState, input: unknown): Promise<ModesAnswer> => {
  if (session.lacks('workflowMode')) {
    return { ok: false, text: PROVIDER_COPY.claudeOnly(MODE_COPY.workflow) }
  }
  const { workflowMode, codeMode } = fields(input)
  if (workflowMode === undefined && codeMode === undefined) return { ok: true, text: modesState(session) }

  const notNow = session.check.refuseTool(SESSION_MODES, input)
  if (notNow !== null) return { ok: false, text: notNow }

  const { workflowOn } = session
  const { workflowSetting } = session.record
  const refusals: string[] = []
  // Asking for the current state is no change and passes: with code mode on, `true` is accepted
  // and `false` refused. A value that is not a boolean equals neither and is refused too.
  if (codeMode !== undefined && codeMode !== (session.code.on === true)) refusals.push(MODES_COPY.codeFixed)
  if (workflowMode !== undefined && typeof workflowMode !== 'boolean') refusals.push(MODES_COPY.notBoolean)
  else if (workflowMode !== undefined && workflowMode !== workflowOn && workflowSetting !== 'auto') {
    refusals.push(MODES_COPY.workflowFixed(workflowSetting))
  }
  // One refused field stops the other as well, so a request is never half applied.
  if (refusals.length > 0) return { ok: false, text: [...refusals, modesState(session)].join('\n') }

  if (typeof workflowMode === 'boolean' && workflowSetting === 'auto') {
    try {
      await changeWorkflow(session, 'auto', workflowMode, 'ai')
    } catch {
      return { ok: false, text: `${MODES_COPY.cliRefused}\n${modesState(session)}` } // the reason is in the log
    }
  }
  // Reads the session again, since `workflowOn` above was taken before the change.
  return { ok: true, text: modesState(session) }
}

const modesState = ({ workflowOn: on, code, record }: SessionState): string =>
  JSON.stringify({
    workflowMode: { setting: record.workflowSetting, on, aiMayChange: record.workflowSetting === 'auto' },
    codeMode: {
      setting: code.setting,
      on: code.on === true,
      shown: codeLabel(code),
      running: code.on ? record.codeModeActive : false,
      aiMayChange: false,
    },
  })
