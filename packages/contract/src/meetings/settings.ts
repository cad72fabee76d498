import { isRecord } from '../common'

export const AUDIO_RETENTIONS = ['never', 'after-minutes', 'after-30-days'] as const
/** After what time a meeting's audio is deleted automatically. */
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
