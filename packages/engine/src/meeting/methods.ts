/*
 * Builds the handlers for the meeting requests: they parse ids and other raw arguments, check
 * preconditions, pass the work to the injected services and shape the answer. The handlers keep no
 * state of their own; records live in the store, and long work such as processing is started here
 * and reports through the record. A change to notes or speaker names follows one path: load the
 * record, make a changed copy, save it, bring the minutes file in line, then emit the event whose
 * view becomes the answer. The order matters, because the minutes are computed from the record
 * before and after the change.
 */
import { randomUUID } from 'node:crypto'
import { MAX_NOTES, type MeetingMethods, type MeetingRecord } from '@pelmoria/contract'
import { errorText, type Handlers } from '../core'
import type { MeetingLive } from './live/meeting-live'
import { meetingError } from './meeting-error'
import type { MeetingEvents } from './meeting-events'
import type { MeetingStore } from './meeting-store'
import type { MeetingWorld } from './meeting-world'
import { readMinutes, rewriteMinutes } from './minutes/minutes-file'
import {
  parseAudio,
  parseAudioSeq,
  parseMeetingId,
  parseMeetingProjectId,
  parseNameChoice,
  parseNoteAt,
  parseNoteText,
  parseProfileId,
  parseProfileName,
  parseRetention,
  parseSpeaker,
  parseSpeakerHint,
  parseStartArgs,
} from './params'
import type { MeetingProcessor } from './processing/processor'
import type { MeetingRecorder } from './recorder'
import { confirmSpeakers, nameSpeaker } from './speakers/naming'
import type { SpeechKit } from './speech-kit'
import type { VoiceProfileStore } from './voice-profile-store'

const OK = { ok: true } as const

/**
 * `voices`, `installed` and `now` are functions, so handlers get the current value at each
 * request, not the one from when the handlers were built.
 */
interface MethodDeps {
  store: MeetingStore
  events: MeetingEvents
  voices(): VoiceProfileStore
  speech: SpeechKit
  live: MeetingLive
  recorder: MeetingRecorder
  processor: MeetingProcessor
  world: MeetingWorld
  installed(): boolean
  now(): number
  log(kind: string, detail: object): void
}

type MethodGroup = Partial<Handlers<MeetingMethods>>

/**
 * Each group is only checked as a partial set, but keeps its exact keys through `satisfies`. The
 * return type here is what makes compilation fail when a method of the contract has no handler.
 */
export const meetingMethods = (deps: MethodDeps): Handlers<MeetingMethods> => ({
  ...recordingMethods(deps),
  ...processingMethods(deps),
  ...contentMethods(deps),
  ...profileMethods(deps),
  ...storageMethods(deps),
})

/**
 * Guards starting, processing and model downloads. Appending and stopping don't call it, so a
 * running recording can still be finished.
 */
const requireApp = (installed: () => boolean): void => {
  if (!installed()) throw meetingError('meeting_app_not_installed')
}

const recordingMethods = ({ store, events, live, recorder, world, installed }: MethodDeps) =>
  ({
    'meeting.start': async (p) => {
      requireApp(installed)
      const args = parseStartArgs(p)
      const [mic, device] = [args.source === 'mic', p.device === true]
      // Only an explicit `false` is a refusal. Where the platform has no
      // `requestMicrophoneAccess`, the optional call gives `undefined` and recording goes on.
      if (mic && !device && (await world.requestMicrophoneAccess?.()) === false) {
        throw meetingError('meeting_microphone_denied')
      }
      const { id } = recorder.start(args, device)
      // Not awaited, so the caller gets the id without waiting for the live part to begin.
      if (mic && p.live === true) void live.begin(id)
      return { meetingId: id }
    },
    'meeting.appendAudio': (p) => {
      const { samples, sampleRate } = parseAudio(p)
      const id = parseMeetingId(p.id)
      // Live gets a chunk only if the recorder reports that it took it; the caller receives the
      // same answer either way.
      if (recorder.append(id, samples, sampleRate, parseAudioSeq(p.seq), p.device === true)) {
        live.push(id, samples, sampleRate)
      }
      return OK
    },
    'meeting.noteCaptureGap': ({ id, device }) => {
      recorder.noteCaptureGap(parseMeetingId(id), device === true)
      return OK
    },
    'meeting.stop': ({ id, numSpeakers, device }) => ({
      meeting: events.view(recorder.stop(parseMeetingId(id), parseSpeakerHint(numSpeakers), device === true)),
    }),
    'meeting.live': ({ id }) => live.view(store.getOrThrow(parseMeetingId(id)).id),
    'meeting.ask': ({ id, question }) => ({
      ask: live.ask(store.getOrThrow(parseMeetingId(id)).id, question),
    }),
  }) satisfies MethodGroup

const processingMethods = ({ speech, processor, world, installed }: MethodDeps) =>
  ({
    'meeting.process': (p) => {
      requireApp(installed)
      const id = parseMeetingId(p.id)
      // Processing needs either a ready `meetingWorker` or both paths; one path alone is not
      // enough.
      if (!world.meetingWorker && !(world.meetingWorkerPath && world.nativeModulesDir)) {
        throw meetingError('meeting_worker_missing')
      }
      // Must come before `process`: an error thrown here reaches the caller, while a rejection of
      // `process` is swallowed below.
      processor.validate(id)
      processor.process(id).catch(() => {}) // The result shows in the record's status and error.
      return OK
    },
    'meeting.cancel': ({ id }) => {
      processor.cancel(parseMeetingId(id))
      return OK
    },
    'meeting.models': async () => ({ models: await speech.list() }),
    'meeting.downloadModels': () => {
      requireApp(installed)
      speech.download()
      return OK
    },
  }) satisfies MethodGroup

const contentMethods = ({ store, events, voices, now, log }: MethodDeps) => {
  const meetingOf = (id: unknown): MeetingRecord => store.getOrThrow(parseMeetingId(id))
  const doneMeeting = (id: unknown): MeetingRecord => {
    const record = meetingOf(id)
    if (record.status !== 'done') throw meetingError('meeting_not_processed')
    return record
  }

  /**
   * Writes a change of the record to its minutes file. While another program locks the file, `inMinutes` stores the
   * content that the file still has, and the next change or reading of the minutes tries again.
   */
  const writeToMinutes = (before: MeetingRecord, saved: MeetingRecord): MeetingRecord => {
    if (saved.status !== 'done') return saved
    // The baseline is what the file still shows, not simply the previous record. If the file has
    // note A and writing B fails, `inMinutes.notes` stays [A]; when C is added later, the
    // comparison starts from [A] and both B and C are written. The rest pattern also drops
    // `inMinutes` from the record, which clears it on success.
    const { inMinutes = { notes: before.notes ?? [], clusters: before.clusters }, ...record } = saved
    try {
      const written = rewriteMinutes({ ...before, ...inMinutes }, record)
      // `rewriteMinutes` returns the same object when there is no new digest to store. A second
      // save is then needed only to clear a leftover `inMinutes`.
      return written === record && !saved.inMinutes ? saved : store.save(written)
    } catch (error) {
      log('meeting.minutes.error', { id: saved.id, error: errorText(error) })
      // An existing `inMinutes` is kept, since it still describes the file; replacing it with a
      // newer state would lose the earlier unwritten changes.
      return saved.inMinutes ? saved : store.saveOrKeep({ ...saved, inMinutes })
    }
  }

  /** Saves the record and updates its minutes. A failure to write the minutes does not undo the change. */
  const saveWithMinutes = (before: MeetingRecord, changed: MeetingRecord) => ({
    meeting: events.emitChanged(writeToMinutes(before, store.save(changed))),
  })

  const saveNames = (before: MeetingRecord, change: (profiles: VoiceProfileStore) => MeetingRecord) => {
    const profiles = voices()
    // Without the loaded profiles, every matched speaker would look as if the profile were deleted.
    if (!profiles.isLoaded()) throw meetingError('voice_profiles_not_loaded')
    // Runs before anything is saved, so if it throws, the record and its minutes stay as they
    // were.
    const named = change(profiles)
    const answer = saveWithMinutes(before, named)
    // Counts all speakers of the meeting with a profile, not just those linked by this change.
    log('voice.enrolled', { id: named.id, speakers: named.clusters.filter((one) => one.profileId).length })
    return answer
  }

  return {
    'meeting.list': () => ({ meetings: store.list().map(events.view) }),
    'meeting.minutes': ({ id }) => {
      const record = doneMeeting(id)
      // Retries a write that failed earlier. The record can stand for both sides because
      // `inMinutes` overrides the notes and clusters of the first.
      return readMinutes(record.inMinutes ? writeToMinutes(record, record) : record)
    },
    'meeting.addNote': ({ id, at, text }) => {
      const record = meetingOf(id)
      const { notes = [] } = record
      if (notes.length >= MAX_NOTES) throw meetingError('meeting_notes_full')
      const note = { id: randomUUID(), at: parseNoteAt(at), text: parseNoteText(text), createdAt: now() }
      return saveWithMinutes(record, { ...record, notes: [...notes, note] })
    },
    'meeting.removeNote': ({ id, noteId }) => {
      const record = meetingOf(id)
      // An unknown `noteId` removes nothing and raises no error.
      return saveWithMinutes(record, { ...record, notes: record.notes?.filter((note) => note.id !== noteId) })
    },
    'meeting.setProject': ({ id, projectId }) => {
      // A parsed `null` becomes `undefined`, which takes the meeting out of its project.
      const record = { ...meetingOf(id), projectId: parseMeetingProjectId(projectId) ?? undefined }
      return { meeting: events.emitChanged(store.save(record)) }
    },
    'meeting.nameSpeaker': (p) => {
      const [speaker, choice, record] = [parseSpeaker(p.speaker), parseNameChoice(p.as), doneMeeting(p.id)]
      return saveNames(record, (profiles) => nameSpeaker(record, speaker, choice, profiles, now()))
    },
    'meeting.confirmSpeakers': ({ id }) => {
      const record = doneMeeting(id)
      return saveNames(record, (profiles) => confirmSpeakers(record, profiles, now()))
    },
  } satisfies MethodGroup
}

const profileMethods = ({ voices }: MethodDeps) => {
  const listProfiles = () => ({ profiles: voices().summaries() })
  return {
    'meeting.profiles': listProfiles,
    'meeting.profiles.rename': ({ id, name }) => {
      voices().rename(parseProfileId(id), parseProfileName(name))
      return listProfiles()
    },
    'meeting.profiles.merge': ({ keepId, dropId }) => {
      voices().merge(parseProfileId(keepId), parseProfileId(dropId))
      return listProfiles()
    },
    'meeting.profiles.delete': ({ id }) => {
      voices().delete(parseProfileId(id))
      return listProfiles()
    },
    'meeting.profiles.setMe': ({ id }) => {
      // `null` bypasses the id parser and reaches `setMe` unchanged.
      voices().setMe(id === null ? null : parseProfileId(id))
      return listProfiles()
    },
  } satisfies MethodGroup
}

const storageMethods = ({ store, events, recorder, processor, log }: MethodDeps) => {
  const requireIdle = (id: string): string => {
    if (recorder.isLive(id) || processor.isProcessing(id)) throw meetingError('meeting_busy')
    return id
  }
  const remove = (id: string): void => {
    store.deleteMeeting(id)
    events.removed(id)
  }
  const settings = () => ({ ...store.getSettings(), ...store.storageInfo() })

  return {
    'meeting.deleteAudio': (p) => {
      const id = requireIdle(parseMeetingId(p.id))
      store.deleteAudio(id)
      log('meeting.audioDeleted', { id })
      // Reads the record again so that the event shows its state after the deletion.
      events.emitChanged(store.getOrThrow(id))
      return OK
    },
    'meeting.delete': ({ id }) => {
      remove(requireIdle(parseMeetingId(id)))
      log('meeting.deleted', { id })
      return OK
    },
    'meeting.deleteAll': () => {
      // Checks all meetings before deleting the first. If the third of three is still recording,
      // this throws and none is removed.
      const ids = store.list().map(({ id }) => requireIdle(id))
      for (const id of ids) remove(id)
      log('meeting.deletedAll', { count: ids.length })
      return OK
    },
    'meeting.settings': settings,
    'meeting.setSettings': (p) => {
      const saved = store.setSettings({ audioRetention: parseRetention(p) })
      // Runs after the save so that the new retention applies, and before `settings()` reads the
      // storage figures for the answer.
      store.sweepExpiredAudio()
      log('meeting.settings', saved)
      return settings()
    },
  } satisfies MethodGroup
}
