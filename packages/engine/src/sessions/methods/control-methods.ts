/*
 * Turns requests that change a conversation's settings or hand it off into calls on its session.
 * Each handler goes through `change`, which finds the session, applies one call, waits for it and
 * answers with the view taken afterwards. Settings that arrive as text are checked first, while
 * on/off flags become 'on' or 'off', so they can never select 'auto'.
 */
import type { ModeSetting, SessionControlMethods, SessionView } from '@pelmoria/contract'
import type { Handlers } from '../../core'
import { handoffNow, handoffSkip } from '../handoff/due'
import type { SessionManager } from '../manager/session-manager'
import type { Session } from '../session'
import { SESSION_TEXTS } from '../texts'

/**
 * Typed as `unknown[]` so that `includes` accepts any value at run time, while `satisfies` keeps
 * the entries real settings.
 */
const SETTINGS: readonly unknown[] = ['off', 'on', 'auto'] satisfies ModeSetting[]

/** The settings beside the message box. */
export const controlMethods = (sessions: SessionManager): Handlers<SessionControlMethods> => {
  const change = async (
    key: string,
    apply: (session: Session) => void | Promise<void>,
  ): Promise<{ session: SessionView }> => {
    const session = sessions.existing(key)
    await apply(session)
    return { session: session.view() }
  }
  const checkSetting = (setting: ModeSetting, mode: string): ModeSetting => {
    if (!SETTINGS.includes(setting)) throw new Error(`unknown ${mode} setting`)
    return setting
  }
  // Compares with `true` itself, so 1 or 'true' gives 'off'.
  const onOrOff = (on: boolean) => (on === true ? 'on' : 'off')
  return {
    'session.setWorkflowSetting': ({ key, setting }) =>
      change(key, (session) => session.setWorkflowSetting(checkSetting(setting, 'workflow'))),
    'session.setWorkflowMode': ({ key, on }) =>
      change(key, (session) => session.setWorkflowSetting(onOrOff(on))),
    'session.setCodeSetting': ({ key, setting }) =>
      change(key, (session) => session.setCodeSetting(checkSetting(setting, 'code'))),
    'session.setCodeMode': ({ key, on }) => change(key, (session) => session.setCodeSetting(onOrOff(on))),
    'session.setBeta': ({ key, on }) => change(key, (session) => session.setBeta(on === true)),
    // Changes nothing: every project conversation can have threads.
    'session.setCoordinator': ({ key }) => change(key, () => {}),
    'session.handoff': ({ key, action }) =>
      change(key, (session) => {
        if (session.kind !== 'project') throw new Error(SESSION_TEXTS.notFound)
        // Any other action changes nothing and is still answered with the view.
        if (action === 'now') handoffNow(session)
        else if (action === 'skip') handoffSkip(session)
      }),
  }
}
