import {
  type MeetingSpeakerView,
  type NameChoice,
  type VoiceProfileView,
  withParticle,
} from '@pelmoria/contract'
import type { Question } from '../../kit'
import { SPEAKER_COPY as COPY } from '../texts'

export interface NamingEntry {
  label: string
  choice: NameChoice
  /** Asked before a choice that cannot be undone. */
  question?: Omit<Question, 'run'>
}

export const speakerName = ({ name, n }: MeetingSpeakerView): string => name || COPY.unnamed(n)

export const actionLabel = ({ auto, profileId }: MeetingSpeakerView): string => {
  if (auto) return COPY.confirm
  return profileId ? COPY.change : COPY.name
}

/** The particle depends on the last sound, which is unknown for names in other scripts. They get "와". */
const withJosa = (name: string): string =>
  /[가-힣\d]\s*$/.test(name) ? withParticle(name, '과') : `${name}와`

/** The entries of one speaker's menu, by group. */
export const speakerNameChoices = (
  speaker: MeetingSpeakerView,
  speakers: MeetingSpeakerView[],
  profiles: VoiceProfileView[],
): Record<'first' | 'profiles' | 'sameAs', NamingEntry[]> => {
  const { auto, profileId } = speaker
  const confirm = auto && profileId ? [{ label: speakerName(speaker), choice: { profileId } }] : []
  return {
    first: [...confirm, { label: COPY.me, choice: { me: true } }],
    profiles: profiles
      .filter(({ id }) => id !== profileId)
      .map(({ id, name }) => ({ label: name, choice: { profileId: id } })),
    sameAs: speakers
      .filter(({ n }) => n !== speaker.n)
      .map((other) => ({
        label: COPY.sameAs(withJosa(speakerName(other))),
        choice: { sameAs: other.n },
        question: COPY.mergeQuestion(speakerName(speaker), speakerName(other)),
      })),
  }
}
