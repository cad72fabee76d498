/** Validates the params of the meeting methods, which may come from any page or phone. */
import {
  type AudioRetention,
  type Fields,
  fields,
  isMeetingSettings,
  MAX_NOTE_CHARS,
  MAX_SPEAKER_HINT,
  type MeetingErrorCode,
  type MeetingStartArgs,
  type NameChoice,
} from '@pelmoria/contract'
import { meetingError } from './meeting-error'
import { decodePcm16 } from './wav'

/**
 * Without dots and slashes, an id that becomes a folder name cannot point to another folder.
 */
const ID_PATTERN = /^[A-Za-z0-9_-]{1,128}$/
const MAX_TEXT = 256
/**
 * Four base64 characters carry three bytes, so this allows 3 MiB, or about 98 seconds at 16 kHz.
 */
const MAX_PCM16_BASE64 = 4 * 1024 * 1024
const MAX_NOTE_SEC = 86_400

/**
 * Returns `never`, so it can stand in an expression and the other branch keeps its type.
 */
const refuse = (code: MeetingErrorCode): never => {
  throw meetingError(code)
}

const isId = (value: unknown): value is string => typeof value === 'string' && ID_PATTERN.test(value)
/**
 * Blank text is refused, but accepted text keeps its outer spaces, which also count towards the
 * limit.
 */
const isShortText = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= MAX_TEXT && value.trim() !== ''
/**
 * NaN fails both comparisons and is refused.
 */
const isBetween = (value: unknown, least: number, most: number): value is number =>
  typeof value === 'number' && value >= least && value <= most
const isWhole = (value: unknown, least: number, most = Number.MAX_SAFE_INTEGER): value is number =>
  isBetween(value, least, most) && Number.isInteger(value)

export const parseMeetingId = (id: unknown): string => (isId(id) ? id : refuse('invalid_meeting_id'))

export const parseMeetingProjectId = (id: unknown): string | null =>
  id === null || isId(id) ? id : refuse('invalid_meeting_project')

export const parseStartArgs = (params: unknown): MeetingStartArgs => {
  // The defaults replace only undefined. A `fileName` of null is therefore refused, while a
  // `projectId` of null means no project.
  const { source, fileName = '', projectId = null, startedAt } = fields(params)
  if (
    (source !== 'mic' && source !== 'import') ||
    typeof fileName !== 'string' ||
    fileName.length > MAX_TEXT
  ) {
    return refuse('invalid_meeting_start')
  }
  // An unusable `startedAt` is dropped instead of refused, and so is one sent with a microphone
  // recording. NFC joins the separate letters of a decomposed Korean file name into syllables.
  return {
    source,
    ...(fileName && { fileName: fileName.normalize('NFC') }),
    projectId: parseMeetingProjectId(projectId),
    ...(source === 'import' && isWhole(startedAt, 0) && { startedAt }),
  }
}

export const parseAudio = (params: unknown): { samples: Float32Array; sampleRate: number } => {
  const { sampleRate, pcm16, pcm } = fields(params)
  if (!isBetween(sampleRate, 8000, 384_000)) return refuse('invalid_meeting_sample_rate')
  const samples = typeof pcm16 === 'string' ? fromPcm16(pcm16) : fromFloatBytes(pcm)
  return { samples: samples ?? refuse('invalid_meeting_audio'), sampleRate }
}

const fromPcm16 = (base64: string): Float32Array | null => {
  if (base64.length > MAX_PCM16_BASE64 || base64.length % 4 !== 0) return null
  // `Buffer.from` silently skips characters that are not base64, so they are caught here. Padding
  // may fill only the last two places: `AA==` passes, `A===` does not.
  if (/[^A-Za-z0-9+/]/.test(base64.slice(0, -2) + base64.slice(-2).replace(/=+$/, ''))) return null
  const bytes = Buffer.from(base64, 'base64')
  // An odd number of bytes would end in half a sample: `AAA=` gives two bytes and passes, `AA==`
  // gives one and is refused.
  return bytes.length % 2 === 0 ? decodePcm16(bytes) : null
}

const fromFloatBytes = (pcm: unknown): Float32Array | null => {
  if (!(pcm instanceof Uint8Array) || pcm.length % 4 !== 0) return null
  // A Float32Array must start at a multiple of four bytes. Other input is copied into a new
  // buffer, where it starts at 0; aligned input is viewed without a copy.
  const aligned = pcm.byteOffset % 4 === 0 ? pcm : new Uint8Array(pcm)
  return new Float32Array(aligned.buffer, aligned.byteOffset, aligned.length / 4)
}

/**
 * A missing number becomes null, and numbering starts at 1.
 */
export const parseAudioSeq = (seq: unknown = null): number | null =>
  seq === null || isWhole(seq, 1) ? seq : refuse('invalid_meeting_audio')

export const parseSpeakerHint = (count: unknown = null): number | null =>
  count === null || isWhole(count, 1, MAX_SPEAKER_HINT) ? count : refuse('invalid_meeting_hint')

/**
 * Rounds to tenths of a second: 12.34 becomes 123.4, then 123, then 12.3.
 */
export const parseNoteAt = (at: unknown): number =>
  isBetween(at, 0, MAX_NOTE_SEC) ? Math.round(at * 10) / 10 : refuse('invalid_meeting_note')

export const parseNoteText = (given: unknown): string => {
  // Anything but a string becomes empty text, which the minimum of 1 then refuses.
  const text = typeof given === 'string' ? given.trim() : ''
  return isBetween(text.length, 1, MAX_NOTE_CHARS) ? text : refuse('invalid_meeting_note')
}

export const parseSpeaker = (speaker: unknown): number =>
  isWhole(speaker, 0) ? speaker : refuse('invalid_speaker')

export const parseNameChoice = (given: unknown): NameChoice => {
  const choice: Fields = fields(given)
  // Exactly one key is allowed, so a choice that names both a profile and a new name is refused,
  // not decided by order.
  if (Object.keys(choice).length === 1) {
    if (isShortText(choice.profileId)) return { profileId: choice.profileId }
    if (isShortText(choice.newName)) return { newName: choice.newName }
    if (choice.me === true) return { me: true }
    if ('sameAs' in choice) return { sameAs: parseSpeaker(choice.sameAs) }
  }
  return refuse('invalid_speaker_choice')
}

export const parseProfileId = (id: unknown): string => (isShortText(id) ? id : refuse('invalid_profile_id'))

export const parseProfileName = (name: unknown): string =>
  isShortText(name) ? name : refuse('invalid_profile_name')

export const parseRetention = (params: unknown): AudioRetention =>
  isMeetingSettings(params) ? params.audioRetention : refuse('invalid_meeting_settings')
