import type { Channels } from './channels'

/** Mono. */
export interface SoundBlock {
  samples: Float32Array
  sampleRate: number
}

/** The tab of the embedded browser that shows a Google Meet call. Only the main window may ask. */
export interface ShellMeetingTab {
  find(): Promise<{ url: string; title: string } | null>
  /** Allows one `start` within five seconds. */
  arm(): Promise<boolean>
  /** True when the call's sound now arrives at `onSound`. The person still hears it. */
  start(): Promise<boolean>
  stop(): void
  /** Null: the call's page has gone, and no more comes. */
  onSound(listener: (block: SoundBlock | null) => void): () => void
}

export const MEETING_TAB_CHANNELS: Channels<ShellMeetingTab> = {
  find: ['request', 'meeting:findTab'],
  arm: ['request', 'meeting:armTabAudio'],
  start: ['request', 'meeting:startTabAudio'],
  stop: ['message', 'meeting:stopTabAudio'],
  onSound: ['push', 'meeting:tabAudio'],
}
