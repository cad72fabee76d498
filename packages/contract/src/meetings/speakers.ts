/** Who spoke when. Times are seconds from the start of the recording; speakers count from 0. */
export interface DiarSegment {
  start: number
  end: number
  speaker: number
}

/** A stretch of one speaker's speech, at most 30 s. */
export interface SpeakerRun extends DiarSegment {
  text: string
  lang: string
}

export interface SpeakerCluster {
  speaker: number
  seconds: number
  /** Null when the speaker said too little. */
  embedding: number[] | null
}

export interface LabelledCluster extends SpeakerCluster {
  profileId: string | null
  label: string
  /** The profile was matched automatically, and the person has not confirmed it. */
  autoMatched?: boolean
}

/** Who a speaker is. */
export type NameChoice = { profileId: string } | { newName: string } | { me: true } | { sameAs: number }

export interface VoiceProfileView {
  id: string
  name: string
  isMe: boolean
  samples: number
  /** How many meetings the samples come from. */
  meetings: number
  lastMeetingAt: number | null
}
