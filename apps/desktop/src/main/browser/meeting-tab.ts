import { MEETING_TAB_CHANNELS, type SoundBlock } from '@pelmoria/contract'
import { type Ipc, push, serve } from '../bridge/serve'
import type { AppWindow, PageHandle } from '../platform'
import { listenToMeeting } from './meeting-sound'

const ARM_MS = 5000

interface MeetingTabDeps {
  meetTab(): PageHandle | null
  onSound(block: SoundBlock | null): void
  now?(): number
}

/** Lets the meeting recorder record the sound of the Google Meet call in the embedded browser. */
export function createMeetingTab({ meetTab, onSound, now = Date.now }: MeetingTabDeps) {
  let armedUntil = 0
  let listening: Promise<(() => void) | undefined> | undefined

  const stop = (): void => {
    void listening?.then((end) => end?.())
    listening = undefined
  }

  return {
    find: () => {
      const page = meetTab()
      return page && { url: page.url(), title: page.title() }
    },
    arm: (): boolean => {
      if (!meetTab()) return false
      armedUntil = now() + ARM_MS
      return true
    },
    /** Each `arm` allows one start, even if that start fails. */
    start: async (): Promise<boolean> => {
      const page = armedUntil > now() && meetTab()
      armedUntil = 0
      if (!page) return false
      stop()
      listening = listenToMeeting(page, onSound).catch(() => undefined) // the recorder gets `false`
      return (await listening) !== undefined
    },
    stop,
  }
}

export function registerMeetingTab(
  platform: Ipc & { onWindow(run: (window: AppWindow) => void): void },
  win: () => AppWindow | null,
  meetTab: () => PageHandle | null,
): void {
  const { find, arm, start, stop } = createMeetingTab({
    meetTab,
    onSound: (block) => push(win(), MEETING_TAB_CHANNELS, 'onSound', block),
  })
  const rule = { from: win, refused: () => false }
  serve(platform, MEETING_TAB_CHANNELS, rule, { find: { run: find, refused: () => null }, arm, start, stop })
  platform.onWindow((window) => window.on('reloaded', () => window === win() && stop()))
}
