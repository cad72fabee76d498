import type { LiveLine, LiveState, MeetingAsk, MeetingLiveView } from './live'
import type { MeetingStartArgs } from './meeting-record'
import type { MeetingModelView, MeetingProgress, MeetingView } from './meeting-view'
import type { MeetingSettings, MeetingSettingsView } from './settings'
import type { NameChoice, VoiceProfileView } from './speakers'

/** Set by the session of a paired device. Whatever the device itself sent here is overwritten. */
interface FromDevice {
  device?: boolean
}

/** This PC's pages send 32-bit floats as `pcm`; a device sends 16-bit samples in base64 as `pcm16`. */
export type MeetingAudio = { sampleRate: number; pcm?: Uint8Array; pcm16?: string }

type Ok = { ok: true }
type Meeting = { meeting: MeetingView }
type Profiles = { profiles: VoiceProfileView[] }

export interface MeetingMethods {
  'meeting.start': (p: MeetingStartArgs & FromDevice & { live?: boolean }) => { meetingId: string }
  /** A chunk whose `seq` is not above the last one is a repeat, and is ignored. */
  'meeting.appendAudio': (p: { id: string; seq?: number | null } & MeetingAudio & FromDevice) => Ok
  'meeting.noteCaptureGap': (p: { id: string } & FromDevice) => Ok
  'meeting.stop': (p: { id: string; numSpeakers?: number | null } & FromDevice) => Meeting
  'meeting.addNote': (p: { id: string; at: number; text: string }) => Meeting
  'meeting.removeNote': (p: { id: string; noteId: string }) => Meeting
  'meeting.setProject': (p: { id: string; projectId: string | null }) => Meeting
  /** Returns at once; "meeting.changed" reports the outcome. */
  'meeting.process': (p: { id: string }) => Ok
  'meeting.cancel': (p: { id: string }) => Ok
  'meeting.deleteAudio': (p: { id: string }) => Ok
  'meeting.delete': (p: { id: string }) => Ok
  'meeting.deleteAll': (p: object) => Ok
  'meeting.list': (p: object) => { meetings: MeetingView[] }
  'meeting.live': (p: { id: string }) => MeetingLiveView
  'meeting.ask': (p: { id: string; question: string }) => { ask: MeetingAsk }
  /**
   * `fileGone`: the minutes' file is missing. The text was generated again and may contain what the person had deleted.
   */
  'meeting.minutes': (p: { id: string }) => { markdown: string; fileGone?: true }
  'meeting.nameSpeaker': (p: { id: string; speaker: number; as: NameChoice }) => Meeting
  'meeting.confirmSpeakers': (p: { id: string }) => Meeting
  'meeting.models': (p: object) => { models: MeetingModelView[] }
  'meeting.downloadModels': (p: object) => Ok
  'meeting.profiles': (p: object) => Profiles
  'meeting.profiles.rename': (p: { id: string; name: string }) => Profiles
  'meeting.profiles.merge': (p: { keepId: string; dropId: string }) => Profiles
  'meeting.profiles.delete': (p: { id: string }) => Profiles
  'meeting.profiles.setMe': (p: { id: string | null }) => Profiles
  'meeting.settings': (p: object) => MeetingSettingsView
  'meeting.setSettings': (p: MeetingSettings) => MeetingSettingsView
}

export interface MeetingShareMethods {
  /**
   * Posts the minutes to a team room. If their file is missing, the person must first agree to the newly generated text
   * (`madeAnew`).
   */
  'meeting.share': (p: { id: string; roomId: string; madeAnew?: boolean }) => { documentId: string }
}

export interface MeetingEvents {
  'meeting.changed': Meeting
  'meeting.removed': { id: string }
  'meeting.progress': { progress: MeetingProgress }
  'meeting.models.changed': object
  /** A change of `state` comes without lines; each new line comes in an event of its own. */
  'meeting.live': { meetingId: string; state: LiveState; lines: LiveLine[] }
  'meeting.ask': { meetingId: string; ask: MeetingAsk }
}
