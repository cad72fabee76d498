/*
 * Takes a snapshot of one conversation from its live session, its code mode settings and the
 * tables of background tasks. It changes nothing, so a caller that wants newer values has to call
 * it again.
 */
import type { SessionView } from '@pelmoria/contract'
import { subagentsOf, workflowsOf } from './background-views'
import type { Session } from './session'
import { SESSION_TEXTS } from './texts'

/** The conversation as the pages show it. */
export const sessionView = (session: Session): SessionView => {
  // `liveChild` is handed on to the task views, which need it to tell a running task from one
  // whose child has ended.
  const { key, code, workflowSetting, providerId, liveChild, deps } = session
  const { background } = deps.tables
  const startedAt = session.startedAt()
  // What an agent has begun with cannot be changed under it.
  const locked = session.hasChild || session.providerSessionId !== null
  // Spreading `false` adds no key, so conditional fields are missing rather than null. `startedAt`
  // and `contextTokens` are compared with null, so a value of 0 is still included.
  return {
    key,
    projectId: session.projectId,
    title: session.title ?? SESSION_TEXTS.untitled,
    phase: session.phase,
    updatedAt: session.updatedAt,
    ...(startedAt !== null && { startedAt }),
    accountId: session.accountId,
    subagents: subagentsOf(background, key, liveChild),
    workflows: workflowsOf(background, key, liveChild),
    asking: deps.approvals.pending(key).length,
    background: session.backgroundTasks,
    ...(session.contextTokens !== null && { contextTokens: session.contextTokens }),
    workflowMode: session.workflowOn,
    workflowSetting,
    codeMode: {
      on: code.on === true,
      locked,
      active: code.on ? session.codeModeActive : null,
      blocked: null,
      ...(code.why && { auto: code.why }),
    },
    codeSetting: code.setting,
    archivedAt: session.archivedAt,
    lastTurnFailed: session.lastTurnFailed(),
    ...(session.kind === 'project' && {
      provider: {
        id: providerId,
        locked,
        lacks: session.lacksNow(),
        ...(providerId === 'gemini' && { model: session.providerModel }),
      },
      beta: { on: session.betaOn, locked },
    }),
  }
}
