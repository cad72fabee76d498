/*
 * Wires the meetings area together: the store holds the records, while the recorder and the
 * processor report their changes through `emitRecord`, which informs the pages and the event log.
 * The handlers receive these parts and answer the calls from outside. Building the parts comes
 * first; `start` then recovers interrupted meetings, for which it asks the recorder which ones are
 * live. `stop` closes the recorder and waits for the work in the background to end.
 */
import { mkdirSync } from 'node:fs'
import path from 'node:path'
import { meetingTitle } from '@pelmoria/contract'
import { buildCopilotPrompt } from '../agent-jobs'
import { type Core, errorText } from '../core'
import { createMeetingLive } from './live/meeting-live'
import type { CopilotAnswer } from './live/questions'
import { createMeetingEvents } from './meeting-events'
import { openMeetingStore } from './meeting-store'
import type { MeetingWorld } from './meeting-world'
import { meetingMethods } from './methods'
import { readMinutes, writeMinutes } from './minutes/minutes-file'
import { EMBEDDING_MODEL_ID, meetingModels } from './models/catalog'
import { createMeetingProcessor } from './processing/processor'
import { startMeetingWorker } from './processing/start-worker'
import { createMeetingRecorder } from './recorder'
import { createSpeechKit } from './speech-kit'
import { sttEnvRoot } from './stt/stt-env'
import { createVoiceProfileStore } from './voice-profile-store'

const EMBEDDING_DIM = 192

export interface MeetingServiceDeps {
  meetingsDir: string
  modelsDir: string
  minutesDir: string
  world: MeetingWorld
  /** Whether the meeting app is switched on. */
  installed(): boolean
  askCopilot(asked: { projectId: string | null; prompt: string; emptyDir: string }): Promise<CopilotAnswer>
}

export type MeetingService = Awaited<ReturnType<typeof createMeetingService>>

/** Creates the parts of the meetings area and connects them. */
export const createMeetingService = async (core: Core, deps: MeetingServiceDeps) => {
  const { db, clock, emit } = core
  const { meetingsDir, world } = deps
  const now = (): number => clock.now()
  const log = (kind: string, detail: object): void => core.log(kind, null, detail)

  const store = await openMeetingStore({ db, rootDir: meetingsDir, now })
  const events = createMeetingEvents({
    ...{ store, emit, log },
    // `recorder` and `live` are created further down, so these two functions look them up only
    // when called. A call made while `createMeetingEvents` itself runs would throw, since the
    // constants have no value yet.
    recordedSec: (id): number | undefined => recorder.secondsOf(id),
    endLive: (id): void => live.end(id),
  })
  const profiles = createVoiceProfileStore({
    filePath: path.join(meetingsDir, 'voice-profiles.json'),
    embeddingModel: EMBEDDING_MODEL_ID,
    dim: EMBEDDING_DIM,
    now,
  })
  /** The voice profiles. If their file could not be read at the start, each use tries again. */
  const voices = () => {
    try {
      // Profiles that are already loaded skip the file, and the empty object leaves `notice`
      // undefined.
      const { notice } = profiles.isLoaded() ? {} : profiles.load()
      if (notice) log('voice.profiles', { notice: notice.kind })
    } catch (error) {
      log('voice.profiles', { error: errorText(error) })
    }
    // Also returned when loading failed, so a caller can get profiles that are not loaded.
    return profiles
  }
  const speech = createSpeechKit({
    ...deps,
    sttEnvDir: sttEnvRoot(core.dataDir),
    changed: () => emit({ type: 'meeting.models.changed' }),
    log,
  })
  const live = createMeetingLive({
    dirOf: (id) => store.dirOf(id),
    titleOf: (id) => meetingTitle(store.getOrThrow(id)),
    startWorker: speech.startLiveWorker,
    modelReady: speech.liveReady,
    async ask({ meetingId, prompt }) {
      // The AI works in this folder if the meeting has no project folder.
      const emptyDir = path.join(store.dirOf(meetingId), 'copilot')
      // With `recursive`, a folder left by an earlier question is no error.
      mkdirSync(emptyDir, { recursive: true })
      const record = store.getOrThrow(meetingId)
      const { projectId = null } = record
      // Minutes are read only for a meeting that is done; in other states the prompt is built
      // without them.
      const minutes = record.status === 'done' ? (await readMinutes(record)).markdown : undefined
      return deps.askCopilot({ projectId, prompt: buildCopilotPrompt({ ...prompt, minutes }), emptyDir })
    },
    emit,
    now,
    log,
  })
  const emitRecord = events.emitChanged
  const recorder = createMeetingRecorder({
    store,
    models: meetingModels(),
    clock,
    emitRecord,
    log: console.warn,
  })
  const processor = createMeetingProcessor({
    store,
    models: speech.models,
    stt: speech.stt,
    // Goes through `voices`, so a job can still get the profiles after a failed load at the start.
    loadProfiles: () => voices().list(),
    startWorker:
      world.meetingWorker ?? (() => startMeetingWorker(world.meetingWorkerPath, world.nativeModulesDir)),
    emitProgress: (progress) => emit({ type: 'meeting.progress', progress }),
    emitRecord,
    writeMinutes: (record) =>
      writeMinutes(
        deps.minutesDir,
        record,
        store.list().map(({ minutesPath }) => minutesPath),
      ),
    threads: world.meetingThreads,
  })
  // Set by `start` and awaited by `stop`. It is undefined if the service stops before it was
  // started, which `Promise.all` accepts.
  let tidying: Promise<void> | undefined

  return {
    handlers: meetingMethods({ ...deps, store, events, voices, speech, live, recorder, processor, now, log }),

    /** Never throws: a meeting, file or folder with an error is logged and skipped. */
    start(): void {
      voices() // loads the voice profiles
      // The events part noted the statuses before this recovery, so it still knows these meetings
      // as interrupted. That is why `recovered` is called here and not `emitChanged`.
      for (const record of store.recoverInterrupted(recorder.isLive)) events.recovered(record)
      store.sweepExpiredAudio()
      // Not awaited, so that the start does not wait for it.
      tidying = speech.removeRetiredModel()
    },

    flushForQuit: recorder.flushForQuit,

    get downloading(): boolean {
      return speech.downloading
    },

    /** Keeps the status of each meeting. The next start sets those that were recording or processing to "recorded". */
    async stop(): Promise<void> {
      recorder.close()
      // These stop side by side. If one fails, `stop` rejects without waiting for the rest.
      await Promise.all([processor.stop(), live.stop(), speech.stop(), tidying])
    },
  }
}
