/*
 * Describes the JSON file of voice profiles and checks a text against that description.
 * parseProfileFile() parses the text, then the checks go down from the file to its profiles and
 * their samples. One wrong field at any level rejects the whole file. Whether the model and `dim`
 * suit the current program is left to the caller.
 */
import { isRecord, parseJson } from '@pelmoria/contract'

/** The embedding of one speaker of one meeting. */
export interface VoiceSample {
  meetingId: string
  speaker?: number
  v: number[]
  seconds: number
  at: number
}

export interface VoiceProfile {
  id: string
  name: string
  isMe: boolean
  createdAt: number
  updatedAt: number
  /** The samples of this voice, oldest first. */
  vectors: VoiceSample[]
}

export interface VoiceProfileFile {
  version: 1
  embeddingModel: string
  dim: number
  profiles: VoiceProfile[]
}

/** Undefined when the text is not a valid profile file. */
export const parseProfileFile = (text: string): VoiceProfileFile | undefined => {
  const file = parseJson(text)
  return isProfileFile(file) ? file : undefined
}

/**
 * JSON writes NaN and infinite numbers as null, which fails here.
 */
const isNumber = (value: unknown): boolean => typeof value === 'number'
const isListOf = (value: unknown, test: (item: unknown) => boolean): boolean =>
  Array.isArray(value) && value.every(test)

const isProfileFile = (file: unknown): file is VoiceProfileFile =>
  isRecord(file) &&
  file.version === 1 &&
  typeof file.embeddingModel === 'string' &&
  isNumber(file.dim) &&
  isListOf(file.profiles, isProfile)

/**
 * Fields that are not named here are neither checked nor removed.
 */
const isProfile = (profile: unknown): boolean =>
  isRecord(profile) &&
  typeof profile.id === 'string' &&
  typeof profile.name === 'string' &&
  typeof profile.isMe === 'boolean' &&
  [profile.createdAt, profile.updatedAt].every(isNumber) &&
  isListOf(profile.vectors, isSample)

/**
 * `speaker` may be absent, since JSON leaves out undefined fields, but null is refused.
 */
const isSample = (sample: unknown): boolean =>
  isRecord(sample) &&
  typeof sample.meetingId === 'string' &&
  (sample.speaker === undefined || isNumber(sample.speaker)) &&
  [sample.seconds, sample.at].every(isNumber) &&
  isListOf(sample.v, isNumber)
