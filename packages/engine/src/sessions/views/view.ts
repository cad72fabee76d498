/*
 * Builds the plain object that the pages receive for one session. It reads the session's own
 * state, then asks the approvals, the background tables and the optional hooks in `deps`, and
 * stores nothing itself. Some missing values leave their key out through a conditional spread,
 * while others, such as `brief`, are sent as null, so a reader has to handle both forms.
 */
import type { SessionView } from '@pelmoria/contract'
import { handoffView } from '../handoff/handoff-state'
import { isBetaLocked } from '../modes/beta'
import { hasBegun, isProviderLocked } from '../modes/provider-choice'
import type { SessionState } from '../state/session-state'
import { SESSION_TEXTS } from '../texts'
import { subagentsOf, workflowsOf } from './background-views'
import { threadFields } from './threads'

/** The conversation as the pages show it. */
export const sessionView = (session: SessionState): SessionView => {
  const { key, code, providerId, liveChild, deps } = session
  // Null leaves the key out further down. A count of 0 is still sent, because the test is against
  // null and not for truth.
  const { contextTokens } = session.historyState
  const { background } = deps.tables
  const startedAt = session.startedAt()
  const handoff = handoffView(session)
  // Used for `codeMode` alone; the provider and beta get their locks from checks of their own.
  const locked = hasBegun(session)
  // Project sessions get `beta`; `provider` also requires that the session is not a live thread.
  const isProject = session.kind === 'project'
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
    ...(contextTokens !== null && { contextTokens }),
    ...(handoff && { handoff }),
    ...threadFields(session),
    workflowMode: session.workflowOn,
    workflowSetting: session.record.workflowSetting,
    codeMode: {
      on: code.on === true,
      locked,
      active: code.on ? session.record.codeModeActive : null,
      blocked: deps.codeModeBlocked?.() ?? null,
      ...(session.judging ? { auto: 'judging' } : code.why && { auto: code.why }),
    },
    codeSetting: code.setting,
    brief: deps.briefOf?.(key) ?? null,
    archivedAt: session.record.archivedAt,
    lastTurnFailed: session.lastTurnFailed(),
    ...(isProject &&
      !session.isLiveThread && {
        provider: {
          id: providerId,
          locked: isProviderLocked(session),
          lacks: session.lacksNow(),
          ...(providerId === 'gemini' && { model: session.record.providerModel }),
        },
      }),
    ...(isProject && { beta: { on: session.betaOn, locked: isBetaLocked(session) } }),
  }
}
