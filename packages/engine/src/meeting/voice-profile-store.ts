/*
 * Keeps voice profiles in memory and in one JSON file, and changes both together. load() must run
 * first; from then on every change goes through mutate(), which edits a copy, writes it and only
 * then makes it current. Enrolling moves a speaker's sample between profiles, so that one speaker
 * of one meeting counts for one voice. Profiles are copied on their way out, so callers cannot
 * alter the stored state.
 */
import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import path from 'node:path'
import { MAX_NAME_LENGTH, type VoiceProfileView } from '@pelmoria/contract'
import { readIfPresent, renameWithRetrySync, writePrivateFile } from '../core'
import { meetingError } from './meeting-error'
import {
  parseProfileFile,
  type VoiceProfile,
  type VoiceProfileFile,
  type VoiceSample,
} from './voice-profile-file'

const MAX_SAMPLES = 30
const SELF_PROFILE_NAME = '나'

export type EnrolTarget = { profileId: string } | { me: true } | { newName: string }
type MeetingSpeaker = Pick<VoiceSample, 'meetingId' | 'speaker'>
type LoadNotice = { kind: 'model-changed' } | { kind: 'profiles-reset'; brokenFilePath: string }

interface VoiceProfileOptions {
  filePath: string
  embeddingModel: string
  dim: number
  now?: () => number
}

export type VoiceProfileStore = ReturnType<typeof createVoiceProfileStore>

/** Stores the voices learned from earlier meetings, in one file. */
export const createVoiceProfileStore = (options: VoiceProfileOptions) => {
  const { filePath, embeddingModel, dim, now = Date.now } = options
  // Null means not loaded, an empty list means loaded without profiles. The difference keeps a
  // change from overwriting a file that was never read.
  let current: VoiceProfile[] | null = null

  const write = (profiles: VoiceProfile[]): void => {
    const file: VoiceProfileFile = { version: 1, embeddingModel, dim, profiles }
    mkdirSync(path.dirname(filePath), { recursive: true })
    writePrivateFile(filePath, JSON.stringify(file))
    // Reached only if the write did not throw, so memory does not run ahead of the file.
    current = profiles
  }

  /** Applies the change to a copy. The copy replaces the current state only after it was written. */
  const mutate = <T>(change: (profiles: VoiceProfile[]) => T): T => {
    if (!current) throw meetingError('voice_profiles_not_loaded')
    const profiles = structuredClone(current)
    const result = change(profiles)
    write(profiles)
    return structuredClone(result)
  }

  /** Removes a speaker's samples. Deletes profiles that become empty, except `keepId` and the person's own. */
  const dropSamples = (
    profiles: VoiceProfile[],
    { meetingId, speaker }: MeetingSpeaker,
    keepId?: string | null,
  ) => {
    // Loops over a copy of the list, because remove() takes entries out of the original on the
    // way.
    for (const profile of [...profiles]) {
      const kept = profile.vectors.filter((one) => one.meetingId !== meetingId || one.speaker !== speaker)
      // Profiles without a matching sample keep their `updatedAt`.
      if (kept.length === profile.vectors.length) continue
      profile.vectors = kept
      profile.updatedAt = now()
      // enrol() passes its target as `keepId`. Otherwise a target whose only sample is being
      // replaced would leave the list, and the new sample would be lost with it.
      if (kept.length === 0 && !profile.isMe && profile.id !== keepId) remove(profiles, profile)
    }
  }

  const addProfile = (profiles: VoiceProfile[], target: EnrolTarget): VoiceProfile => {
    // A target with `profileId` does not get here, since findTarget() throws for an unknown id.
    const name = 'newName' in target ? checkedName(target.newName) : SELF_PROFILE_NAME
    const profile = {
      id: randomUUID(),
      name,
      isMe: 'me' in target,
      createdAt: now(),
      updatedAt: now(),
      vectors: [],
    }
    profiles.push(profile)
    return profile
  }

  return {
    /** Throws when the file cannot be read, and leaves it alone. A file with invalid content is renamed. */
    load(): { notice?: LoadNotice } {
      const bytes = readIfPresent(filePath)
      const file = bytes && parseProfileFile(bytes.toString())
      // A missing file is no error and leads to an empty list below; only content that fails the
      // check is set aside.
      if (bytes && !file) {
        const brokenFilePath = path.join(path.dirname(filePath), `voice-profiles.broken-${now()}.json`)
        renameWithRetrySync(filePath, brokenFilePath)
        current = []
        return { notice: { kind: 'profiles-reset', brokenFilePath } }
      }
      // Embeddings of another model or length cannot be compared with new ones, so they go, while
      // ids, names and the own mark stay. The result is written at once under the current model,
      // so the next load gives no notice.
      if (file && (file.embeddingModel !== embeddingModel || file.dim !== dim)) {
        write(file.profiles.map((profile) => ({ ...profile, vectors: [] })))
        return { notice: { kind: 'model-changed' } }
      }
      current = file?.profiles ?? []
      return {}
    },

    isLoaded: (): boolean => current !== null,

    list: (): VoiceProfile[] => structuredClone(current ?? []),

    // Several samples of one meeting count as one meeting. The maximum of an empty list would be
    // -Infinity, hence the null.
    summaries: (): VoiceProfileView[] =>
      (current ?? []).map(({ id, name, isMe, vectors }) => ({
        id,
        name,
        isMe,
        samples: vectors.length,
        meetings: new Set(vectors.map((one) => one.meetingId)).size,
        lastMeetingAt: vectors.length > 0 ? Math.max(...vectors.map((one) => one.at)) : null,
      })),

    /**
     * Adds a speaker's sample to a profile. If the speaker had another name before, removes the sample from that
     * profile.
     */
    enrol: (target: EnrolTarget, sample: VoiceSample): VoiceProfile =>
      mutate((profiles) => {
        // A NaN would be written as null, and the next load would reject the whole file.
        if (sample.v.length !== dim || !sample.v.every(Number.isFinite))
          throw meetingError('invalid_embedding')
        // The target is looked up before samples are dropped, so that its id can be protected from
        // removal.
        const found = findTarget(profiles, target)
        // Without a speaker number, earlier samples cannot be matched to this voice, so none are
        // removed.
        if (sample.speaker !== undefined) dropSamples(profiles, sample, found?.id)
        const profile = found ?? addProfile(profiles, target)
        // Cuts from the front: with 30 samples present, the new one pushes out the first.
        profile.vectors = [...profile.vectors, structuredClone(sample)].slice(-MAX_SAMPLES)
        profile.updatedAt = now()
        return profile
      }),

    forgetCluster: (speaker: MeetingSpeaker, keepId?: string | null): void =>
      mutate((profiles) => dropSamples(profiles, speaker, keepId)),

    rename: (id: string, name: string): VoiceProfile =>
      mutate((profiles) => {
        // The name is checked before the id, so a bad name is reported even for an unknown
        // profile.
        const renamed = { name: checkedName(name), updatedAt: now() }
        return Object.assign(byId(profiles, id), renamed)
      }),

    merge: (keepId: string, dropId: string): VoiceProfile =>
      mutate((profiles) => {
        const kept = byId(profiles, keepId)
        // Merging a profile with itself would double its samples and then delete it.
        if (keepId === dropId) return kept
        const dropped = byId(profiles, dropId)
        // The result is the person's own profile if either one was; the name stays that of the
        // kept profile.
        kept.isMe ||= dropped.isMe
        // Sorted by time before the cut, so the newest 30 of both survive, whichever profile they
        // came from.
        kept.vectors = [...kept.vectors, ...dropped.vectors].sort((a, b) => a.at - b.at).slice(-MAX_SAMPLES)
        kept.updatedAt = now()
        remove(profiles, dropped)
        return kept
      }),

    delete: (id: string): void => mutate((profiles) => remove(profiles, byId(profiles, id))),

    setMe: (id: string | null): void =>
      mutate((profiles) => {
        const me = id === null ? null : byId(profiles, id)
        // Selects just the profiles whose mark must change. If A is marked and B is chosen, A and
        // B change, and the others keep their `updatedAt`. With null, only marked profiles change.
        for (const profile of profiles.filter((one) => one.isMe !== (one === me))) {
          profile.isMe = profile === me
          profile.updatedAt = now()
        }
      }),
  }
}

/**
 * Trims first, so a name of spaces counts as empty and outer spaces do not count towards the
 * length.
 */
const checkedName = (given: string): string => {
  const name = given.trim()
  if (!name || name.length > MAX_NAME_LENGTH) throw meetingError('invalid_profile_name')
  return name
}

const byId = (profiles: VoiceProfile[], id: string): VoiceProfile => {
  const profile = profiles.find((one) => one.id === id)
  if (!profile) throw meetingError('unknown_profile')
  return profile
}

/**
 * An unknown id throws, while a missing own profile or name gives undefined, upon which enrol()
 * creates the profile.
 */
const findTarget = (profiles: VoiceProfile[], target: EnrolTarget): VoiceProfile | undefined => {
  if ('profileId' in target) return byId(profiles, target.profileId)
  if ('me' in target) return profiles.find((one) => one.isMe)
  const name = checkedName(target.newName).toLowerCase()
  return profiles.find((one) => one.name.trim().toLowerCase() === name)
}

/**
 * Finds the profile by identity, so it must be an object from this very list and not a copy; for
 * an index of -1, splice would take out the last entry.
 */
const remove = (profiles: VoiceProfile[], profile: VoiceProfile): void => {
  profiles.splice(profiles.indexOf(profile), 1)
}
