import type { CodeModeReason, ModeSetting } from '@pelmoria/contract'
import { PROVIDER_COPY } from '../../agents'
import { PERSON } from '../../approvals'
import type { SessionState } from '../state/session-state'
import type { HeldMessage } from '../state/turn-record'
import { hasBegun } from './provider-choice'
import { MODE_COPY } from './texts'

/** Stores the person's choice for code mode. The agent program accepts the mode only when a conversation begins. */
export const setCodeSetting = (session: SessionState, setting: ModeSetting): void => {
  if (session.lacks('codeMode')) throw new Error(PROVIDER_COPY.claudeOnly(MODE_COPY.code))
  if (setting === session.code.setting) return
  if (hasBegun(session)) throw new Error(MODE_COPY.codeLocked)
  const blocked = setting === 'on' && session.deps.codeModeBlocked?.()
  if (blocked) throw new Error(blocked)
  session.record.setCode({ setting, on: setting === 'auto' ? null : setting === 'on' })
  session.log('code.mode', { setting })
  session.refreshView()
}

/** Stores whether "auto" has turned code mode on or off for this conversation. */
export const storeCodeDecision = (
  session: SessionState,
  on: boolean,
  why: CodeModeReason,
  detail: object = {},
): void => {
  session.record.setCode({ setting: 'auto', on, why })
  session.log('code.auto', { on, why, ...detail })
  session.refreshView()
}

/**
 * Whether a judge has to decide from the message, before the first agent starts, if the conversation needs code mode.
 * If the message cannot be judged, "auto" turns code mode off.
 */
export const needsCodeModeJudge = (session: SessionState, message: HeldMessage): boolean => {
  if (session.code.on !== null || session.child) return false
  const why = whyNotJudged(session, message)
  if (why) storeCodeDecision(session, false, why)
  return why === null
}

const whyNotJudged = (
  { deps, providerSessionId }: SessionState,
  { resume, network, tag }: HeldMessage,
): CodeModeReason | null => {
  if (deps.codeModeBlocked?.()) return 'old-cli'
  if (providerSessionId !== null) return 'started'
  if (resume) return 'restarted'
  if (!deps.judgeCode) return 'failed'
  return network === PERSON && tag === null ? null : 'not-person'
}

/** Reads from the agent program's own record whether code mode is really on. */
export const readCodeMode = async (session: SessionState): Promise<void> => {
  const { record, deps } = session
  const { code, codeModeActive, providerSessionId } = record
  if (!code.on || codeModeActive !== null || providerSessionId === null) return
  try {
    const active = (await deps.transcriptCodeMode?.(providerSessionId)) ?? null
    if (active === null || session.closed || session.providerSessionId !== providerSessionId) return
    record.setCodeActive(active)
    session.log('code.mode-active', { active, providerSessionId })
    session.refreshView()
  } catch (error) {
    session.log('code.mode-read-failed', { error: String(error) })
  }
}
