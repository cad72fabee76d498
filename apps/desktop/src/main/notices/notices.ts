import path from 'node:path'
import {
  type EngineEvent,
  NOTICE_KINDS,
  NOTICES_CHANNELS,
  type NoticeKind,
  type NoticeTarget,
  type WaitNotice,
} from '@pelmoria/contract'
import { push, serve } from '../bridge/serve'
import type { AppWindow, DesktopPlatform } from '../platform'
import { createApprovalPopup, type PopupDeps } from './approval-popup'
import { noticeSettings } from './notice-settings'
import { createPushSelf, type SendPush } from './push-self'
import { openStoreFile } from './push-store'
import { createRoomNotify, type NoticedRooms } from './room-notify'
import { type Notice, type ShownNotice, SystemNotices } from './system-notices'
import { onScreen, readViewing, type Viewing } from './viewing'
import { pairingWait, pairingWaitId, pendingWait } from './wait'
import { createWaitNotify } from './wait-notify'

const STILL_RECORDING: Notice = {
  title: '회의를 계속 녹음하고 있어요',
  body: '멈추려면 창을 다시 열어 주세요.',
  target: { kind: 'app' },
}

interface NoticesOptions {
  platform: Pick<DesktopPlatform, 'handle' | 'on' | 'notify'>
  dataDir: string
  /** Null while there is no main window. */
  win(): AppWindow | null
  /** Opens the main window, or brings it to the front. */
  open(): Promise<void>
  /** If true, nothing is shown or pushed. */
  quiet: boolean
  pushSelf: SendPush
  /** Whether the person last used another device. Then they do not see what the main window shows. */
  away(): boolean
  popup: PopupDeps
}

/**
 * Notifies the person of what needs them while they look elsewhere: with the pop-up, system notifications and pushes to
 * their phone.
 */
export const startNotices = (options: NoticesOptions) => {
  const { platform, dataDir, win, open, quiet } = options
  const settings = noticeSettings(dataDir)
  let viewing: Viewing = { rooms: [], sessions: [], recording: false }
  let recordingNotice: ShownNotice | undefined

  const isOn = (kind: NoticeKind) => !quiet && settings.get()[kind]
  const looking = (target: NoticeTarget) => onScreen(win(), viewing, target)
  const openTarget = (target: NoticeTarget) =>
    void open().then(() => push(win(), NOTICES_CHANNELS, 'onOpen', target))

  const system = new SystemNotices(platform, openTarget)
  const waits = createWaitNotify({ enabled: () => isOn('waits'), looking, show: system.show })
  const popup = createApprovalPopup({
    ...options.popup,
    enabled: () => isOn('popup'),
    looking,
    go: openTarget,
  })
  const store = openStoreFile(path.join(dataDir, 'push-self-open.json'))
  const phone = quiet
    ? undefined
    : createPushSelf({
        send: options.pushSelf,
        looking: (target) => !options.away() && looking(target),
        now: Date.now,
        store,
      })
  let rooms: ReturnType<typeof createRoomNotify> | undefined
  const closeRecordingNotice = () => {
    recordingNotice?.close()
    recordingNotice = undefined
  }

  const settingsView = () => ({ ...settings.get(), blocked: system.blocked })
  serve(
    platform,
    NOTICES_CHANNELS,
    { from: win, refused: settings.get },
    {
      settings: { run: settingsView, from: 'any page' },
      set: (_, which, on) => {
        const kind = NOTICE_KINDS.find((kind) => kind === which)
        if (!kind || typeof on !== 'boolean') return settings.get()
        settings.set(kind, on)
        if (kind === 'popup') popup.recheck()
        if (kind === 'rooms') rooms?.restart()
        return settingsView()
      },
      viewing: (_, value) => {
        viewing = readViewing(value) ?? viewing
        if (!viewing.recording) closeRecordingNotice()
        popup.recheck()
      },
    },
  )

  return {
    popup,
    /** Shows information that needs no answer. The assistant's conversation has the details. */
    notify: (title: string, body: string): void => {
      if (!quiet) system.show({ title, body, target: { kind: 'zun' } })
    },
    /** Reports that the person has closed the main window, which goes on in the background. */
    windowClosed: (): void => {
      closeRecordingNotice()
      if (viewing.recording) recordingNotice = system.show(STILL_RECORDING)
    },
    attachRooms: (server: NoticedRooms): void => {
      rooms = createRoomNotify({
        server,
        enabled: () => isOn('rooms'),
        looking: (roomId) => looking({ kind: 'room', roomId }),
        show: ({ roomId, ...notice }) => system.show({ ...notice, target: { kind: 'room', roomId } }),
      })
      server.onChange(rooms.onChange)
    },
    nudge: (): void => phone?.nudge(),
    /** Reports that an approval is pending. */
    waiting: (notice: WaitNotice): void => {
      const wait = pendingWait(notice)
      popup.waiting(notice)
      if (!popup.getsCard(notice)) waits.waiting(wait)
      phone?.waiting(wait)
    },
    onEvent: (event: EngineEvent): void => {
      phone?.onEvent(event)
      popup.onEvent(event)
      if (event.type === 'approval.decided') waits.done(event.approval.id)
      if (event.type === 'remote.pairing') waits.waiting(pairingWait(event.request))
      if (event.type === 'remote.pairing.closed') waits.done(pairingWaitId(event.id))
    },
  }
}
