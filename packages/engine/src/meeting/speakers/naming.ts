// Applies the person's corrections to a processed meeting. Only these train the voice profiles; an automatic match
// never does.
import type { DiarSegment, LabelledCluster, MeetingRecord, NameChoice } from '@pelmoria/contract'
import { meetingError } from '../meeting-error'
import type { VoiceProfile } from '../voice-profile-file'
import type { EnrolTarget, VoiceProfileStore } from '../voice-profile-store'
import { profileLabel, SELF_LABEL } from './matching'
import { roundToMs } from './seconds'
import { meanEmbedding } from './vectors'

type Voices = Pick<VoiceProfileStore, 'list' | 'enrol' | 'forgetCluster'>

const findCluster = (record: MeetingRecord, speaker: number): LabelledCluster => {
  const cluster = record.clusters.find((one) => one.speaker === speaker)
  if (!cluster) throw meetingError('unknown_speaker')
  return cluster
}

const findProfile = (profiles: Voices, profileId: string | null) =>
  profiles.list().find(({ id }) => id === profileId)

/**
 * Adds the speaker's voice to a profile and returns that profile. Null if the speaker said too little for an embedding.
 */
const enrolCluster = (
  profiles: Voices,
  target: EnrolTarget,
  record: MeetingRecord,
  { speaker, embedding, seconds }: LabelledCluster,
  now: number,
): VoiceProfile | null =>
  embedding && profiles.enrol(target, { meetingId: record.id, speaker, v: embedding, seconds, at: now })

/** Finds the chosen profile for a speaker without an embedding, so without a voice to add to the profile. */
const labelOnlyProfile = (choice: EnrolTarget, profiles: Voices): VoiceProfile | undefined => {
  if ('newName' in choice) return undefined
  if ('me' in choice) return profiles.list().find(({ isMe }) => isMe)
  const profile = findProfile(profiles, choice.profileId)
  if (!profile) throw meetingError('unknown_profile')
  return profile
}

/** Confirms a speaker's automatic match. If its profile was merged or deleted meanwhile, only the label stays. */
const confirmCluster = (
  record: MeetingRecord,
  cluster: LabelledCluster,
  profiles: Voices,
  now: number,
): LabelledCluster => {
  const profileId = findProfile(profiles, cluster.profileId)?.id ?? null
  if (profileId) enrolCluster(profiles, { profileId }, record, cluster, now)
  return { ...cluster, profileId, autoMatched: false }
}

export const nameSpeaker = (
  record: MeetingRecord,
  speaker: number,
  choice: NameChoice,
  profiles: Voices,
  now: number,
): MeetingRecord => {
  if ('sameAs' in choice) return mergeClusters(record, speaker, choice.sameAs, profiles, now)
  const cluster = findCluster(record, speaker)
  const profile = enrolCluster(profiles, choice, record, cluster, now) ?? labelOnlyProfile(choice, profiles)
  const given = 'newName' in choice ? choice.newName.trim() : SELF_LABEL
  const label = profile ? profileLabel(profile) : given
  const named = { ...cluster, profileId: profile?.id ?? null, label, autoMatched: false }
  const clusters = record.clusters.map((one) => {
    if (one === cluster) return named
    // Speakers with the same profile get the same name: an older match may still have the profile's previous name.
    return profile && one.profileId === profile.id ? { ...one, label } : one
  })
  return { ...record, clusters }
}

/** Merges `speaker` into `into`, whose name stays. */
const mergeClusters = (
  record: MeetingRecord,
  speaker: number,
  into: number,
  profiles: Voices,
  now: number,
): MeetingRecord => {
  if (speaker === into) throw meetingError('invalid_same_as')
  const [dropped, target] = [findCluster(record, speaker), findCluster(record, into)]
  const embeddings = [target.embedding, dropped.embedding].filter((one): one is number[] => !!one)
  const seconds = roundToMs(target.seconds + dropped.seconds)
  const joined = { ...target, seconds, embedding: embeddings.length > 0 ? meanEmbedding(embeddings) : null }

  profiles.forgetCluster({ meetingId: record.id, speaker }, target.profileId)
  const merged = confirmCluster(record, joined, profiles, now)
  const renumber = <T extends DiarSegment>(one: T): T =>
    one.speaker === speaker ? { ...one, speaker: into } : one
  return {
    ...record,
    segments: record.segments.map(renumber),
    runs: record.runs.map(renumber),
    clusters: record.clusters.filter((one) => one !== dropped).map((one) => (one === target ? merged : one)),
  }
}

export const confirmSpeakers = (record: MeetingRecord, profiles: Voices, now: number): MeetingRecord => ({
  ...record,
  clusters: record.clusters.map((cluster) =>
    cluster.autoMatched ? confirmCluster(record, cluster, profiles, now) : cluster,
  ),
})
