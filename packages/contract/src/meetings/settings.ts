import { isRecord } from '../common'

export const AUDIO_RETENTIONS = ['never', 'after-minutes', 'after-30-days'] as const
/** When a meeting's audio is deleted automatically. "after-minutes": once its minutes have been written. */
export type AudioRetention = (typeof AUDIO_RETENTIONS)[number]

export interface MeetingSettings {
  audioRetention: AudioRetention
}

export interface MeetingSettingsView extends MeetingSettings {
  /** The meetings folder, and the total size of its files. */
  dir: string
  totalBytes: number
}

export const DEFAULT_MEETING_SETTINGS: MeetingSettings = { audioRetention: 'never' }

export const isMeetingSettings = (value: unknown): value is MeetingSettings =>
  isRecord(value) && AUDIO_RETENTIONS.some((one) => one === value.audioRetention)
