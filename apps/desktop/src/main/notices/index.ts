/*
 * Connects the notices to the shell, the engine and the remote. Decisions and project names asked
 * for by the pop-up go to the engine, while pushes go through the remote. The pop-up's window is
 * kept here once it is made, so that the channels registered at the end can find it on each
 * request.
 */
import type { Engine } from '@pelmoria/engine'
import type { Shell } from '../shell'
import { makePopup, type PopupWindow } from '../windows/popup-window'
import { registerApprovalPopupIpc } from './approval-popup-ipc'
import { startNotices } from './notices'
import type { SendPush } from './push-self'
import { Whereabouts } from './whereabouts'

export { Whereabouts }

interface ShellNoticesOptions {
  shell: Shell
  dataDir: string
  /** Called only while cards are shown. The engine exists by then. */
  engine(): Pick<Engine, 'call'>
  /** Undefined while no cloud is configured. */
  remote: Promise<{ pushSelf: SendPush } | undefined>
  person: Whereabouts
}

/** Starts the notices, with the pop-up's window and channels. */
export const startShellNotices = ({ shell, dataDir, engine, remote, person }: ShellNoticesOptions) => {
  const { platform, win, open } = shell
  // Undefined while the shell is quitting, so the pop-up's callers below then get { ok: false } or
  // null.
  const runningEngine = () => (shell.quitting() ? undefined : person.engineSettingAway(engine(), false))
  let popupWin: PopupWindow | undefined

  const notices = startNotices({
    platform,
    dataDir,
    win,
    open,
    quiet: shell.background,
    // Without a remote the promise rejects, which PushSelf takes as not delivered; only
    // withdrawals are then tried again.
    pushSelf: async (...push) => (await remote)?.pushSelf(...push) ?? Promise.reject(new Error('signed_out')),
    away: () => person.away,
    popup: {
      win: (dismissed) => {
        const { displayForPerson } = shell.panels
        popupWin = makePopup({ ...platform, displayAtPointer: displayForPerson }, dismissed)
        return popupWin
      },
      call: async (method, params) => runningEngine()?.call(method, params) ?? { ok: false },
      projectName: async (id) => {
        const list = await runningEngine()?.call('project.list', {})
        return list?.projects.find((project) => project.id === id)?.name ?? null
      },
    },
  })
  registerApprovalPopupIpc(platform, notices.popup, () => popupWin?.window() ?? null, win)
  return notices
}
