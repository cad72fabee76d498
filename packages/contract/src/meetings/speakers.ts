/**
 * A segment in which one speaker talks. Times are seconds from the start of the recording; speakers are numbered from
 * 0.
 */
export interface DiarSegment {
  start: number
  end: number
  speaker: number
}

/** Continuous speech of one speaker, at most 30 s. */
export interface SpeakerRun extends DiarSegment {
  text: string
  lang: string
}

export interface SpeakerCluster {
  speaker: number
  seconds: number
  /** The voice's embedding; null when the speaker said too little. */
  embedding: number[] | null
}

export interface LabelledCluster extends SpeakerCluster {
  profileId: string | null
  label: string
  /** The profile was matched automatically, and the person has not confirmed it. */
  autoMatched?: boolean
}

/** The person's choice of who a speaker is. */
export type NameChoice = { profileId: string } | { newName: string } | { me: true } | { sameAs: number }

export interface VoiceProfileView {
  id: string
  name: string
  isMe: boolean
  samples: number
  /** The number of meetings that the voice samples come from. */
  meetings: number
  lastMeetingAt: number | null
}
