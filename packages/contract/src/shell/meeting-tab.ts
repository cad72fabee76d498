import type { Channels } from './channels'

/** Mono audio samples. */
export interface SoundBlock {
  samples: Float32Array
  sampleRate: number
}

/** The embedded browser's tab with a Google Meet call. Only the main window may use this. */
export interface ShellMeetingTab {
  find(): Promise<{ url: string; title: string } | null>
  /** Allows one `start` within five seconds. */
  arm(): Promise<boolean>
  /** Resolves to true once the call's audio arrives at `onSound`. The person still hears it. */
  start(): Promise<boolean>
  stop(): void
  /** Null: the call's page is closed, and no more audio follows. */
  onSound(listener: (block: SoundBlock | null) => void): () => void
}

export const MEETING_TAB_CHANNELS: Channels<ShellMeetingTab> = {
  find: ['request', 'meeting:findTab'],
  arm: ['request', 'meeting:armTabAudio'],
  start: ['request', 'meeting:startTabAudio'],
  stop: ['message', 'meeting:stopTabAudio'],
  onSound: ['push', 'meeting:tabAudio'],
}
