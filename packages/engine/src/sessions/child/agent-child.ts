import type { AgentHandle } from '../../agents'
import { guarded } from '../guarded'
import type { SessionState } from '../state/session-state'
import { armQuiet } from '../turns/quiet-note'
import { loginDir } from './start-login'

/** Starts an agent child that resumes the stored agent session, or with `fork` a copy of it. */
export const spawn = (session: SessionState, { fork = false } = {}): void => {
  const { key, cwd, deps, check } = session
  const { accountId, providerId, providerModel, providerSessionId } = session.record
  const appTools = session.appToolsNow()
  const offers = deps.offersNow?.(session.conversation) ?? []
  const child = deps.startChild(
    {
      ...(providerId === 'claude' && deps.childExtras?.(session.conversation)),
      cwd,
      accountDir: loginDir(session, accountId),
      ...(providerSessionId !== null && { resume: providerSessionId }),
      ...(fork && { forkSession: true }),
      ...(session.workflowOn && { workflowMode: true }),
      ...(session.code.on && { codeMode: true }),
      ...(providerId === 'gemini' && providerModel !== null && { model: providerModel }),
      canUseTool: async (...call) => {
        // While a card waits for the person the agent sends no events, so the timer for silent agents starts again
        // after the answer.
        armQuiet(session)
        return check.canUseTool(...call).finally(() => armQuiet(session))
      },
      refuseTool: (...call) => check.refuseTool(...call),
      askTool: (...call) => check.askTool(...call),
      runsUnasked: (...call) => check.runsUnasked(...call),
      unaskedTurn: () => check.unaskedTurn(),
    },
    providerId,
    key,
    appTools,
  )
  session.childState.attach(child)
  session.childTools = { app: appTools, offers }
  session.childCwd = cwd
  session.wakePlans.childStarted(providerSessionId !== null)
  if (session.turn) session.turn.reportedLimit = null
  deps.onChildCount(1)
  session.log('child.start', {
    accountId,
    resume: providerSessionId,
    ...(fork && { forkSession: true }),
    ...(session.code.on && { codeMode: true }),
  })
  void readEvents(session, child, session.gen)
}

/** Handles the child's events until another child replaces it. */
const readEvents = async (session: SessionState, child: AgentHandle, gen: number): Promise<void> => {
  const isCurrent = () => session.gen === gen
  for await (const event of child.events) {
    if (isCurrent()) guarded(session, event.kind, () => session.onEvent(event))
  }
  const { code } = await child.exited
  if (isCurrent()) {
    session.log('child.exit', { code })
    guarded(session, 'exit', () => session.onExit())
  }
  session.deps.onChildCount(-1)
}
