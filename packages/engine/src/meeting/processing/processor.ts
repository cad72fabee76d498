import { availableParallelism } from 'node:os'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { MeetingProgress, MeetingRecord } from '@pelmoria/contract'
import { bounded, failureText } from '../../core'
import { meetingError } from '../meeting-error'
import type { MeetingStore } from '../meeting-store'
import { minutesDigest } from '../minutes/minutes-file'
import {
  EMBEDDING_MODEL_ID,
  LOCAL_STT_MODEL_ID,
  MEETING_MODEL_IDS,
  meetingModels,
  SEGMENTATION_MODEL_ID,
} from '../models/catalog'
import { MODELS_MISSING, type Models, meetingModelFile, meetingModelsReady } from '../models/model-manager'
import { type KnownVoice, labelClusters } from '../speakers/matching'
import { lengthOf } from '../speakers/seconds'
import { secondsLeft } from './estimate'
import {
  CANCELLED,
  type MeetingWorker,
  type ProcessJob,
  type ProcessResult,
  type StageProgress,
} from './messages'

const SHORT_RUN_SEC = 8

export const meetingWorkerThreads = (processors: number): number => Math.min(4, Math.max(2, processors >> 1))
export const meetingSttThreads = (processors: number): number => Math.min(8, Math.max(2, processors >> 1))

interface ProcessorDeps {
  store: MeetingStore
  models: Models
  /** Null when no speech-to-text script is configured. */
  stt?: { python(): string | null; script: string; scratch: string } | null
  loadProfiles(): readonly KnownVoice[]
  startWorker(): MeetingWorker
  emitProgress(progress: MeetingProgress): void
  emitRecord(record: MeetingRecord): void
  /** Returns the path of the minutes file. */
  writeMinutes(record: MeetingRecord): string
  threads?: number
  log?(line: string): void
}

export type MeetingProcessor = ReturnType<typeof createMeetingProcessor>

/** Turns recorded meetings into minutes, each in its own worker thread. */
export const createMeetingProcessor = (deps: ProcessorDeps) => {
  const { store, models, stt, emitRecord, log = console.log } = deps
  const threads = deps.threads ?? meetingWorkerThreads(availableParallelism())
  const sttThreads = deps.threads ?? meetingSttThreads(availableParallelism())
  /** Each running job's cancellation, by meeting id. */
  const jobs = new Map<string, AbortController>()
  /** The exit of each meeting's worker. A cancelled worker may outlive its job, so the next job waits for it. */
  const workers = new Map<string, Promise<void>>()

  const validate = (id: string): void => {
    const { status } = store.getOrThrow(id)
    if (jobs.has(id) || status === 'processing') throw meetingError('meeting_already_processing')
    if (status === 'recording') throw meetingError('meeting_still_recording')
    if (status === 'done') throw meetingError('meeting_already_done')
    if (!store.hasAudio(id)) throw meetingError('meeting_audio_missing')
  }

  /**
   * Sets the status in the latest record, since notes and the project may have changed meanwhile. Also works on a full
   * disk.
   */
  const setStatus = (id: string, status: MeetingRecord['status'], error?: string): void => {
    const { error: _earlier, ...record } = store.getOrThrow(id)
    emitRecord(store.saveOrKeep({ ...record, status, ...(error && { error }) }))
  }

  const createJob = async ({ id, numClustersHint }: MeetingRecord): Promise<ProcessJob> => {
    if (!stt) throw meetingError('meeting_worker_missing')
    const python = stt.python()
    if (!python || !(await meetingModelsReady(models, MEETING_MODEL_IDS))) throw meetingError(MODELS_MISSING)
    const { script, scratch } = stt
    return {
      meetingId: id,
      wavPath: store.audioPath(id),
      threads,
      ...(numClustersHint && { numClusters: numClustersHint }),
      models: {
        segmentation: meetingModelFile(models, SEGMENTATION_MODEL_ID),
        embedding: meetingModelFile(models, EMBEDDING_MODEL_ID),
      },
      stt: { python, script, modelDir: models.dirOf(LOCAL_STT_MODEL_ID), threads: sttThreads, scratch },
    }
  }

  const runWorker = (job: ProcessJob, signal: AbortSignal, onProgress: (progress: StageProgress) => void) =>
    new Promise<ProcessResult>((resolve, reject) => {
      const worker = deps.startWorker()
      const exit = new Promise<void>((exited) =>
        worker.on('exit', (code) => {
          workers.delete(job.meetingId)
          reject(new Error(`meeting_worker_exited:${code}`))
          exited()
        }),
      )
      workers.set(job.meetingId, exit)
      worker.on('error', reject)
      worker.on('message', (message) => {
        if (message.type === 'progress') onProgress(message)
        else if (message.type === 'result') resolve(message)
        else if (message.type === 'cancelled') reject(new Error(CANCELLED))
        else reject(Object.assign(new Error(message.error), { code: message.code }))
      })
      signal.addEventListener('abort', () => worker.postMessage({ type: 'cancel' }))
      worker.postMessage({ type: 'process', ...job })
    })

  const run = async (id: string, signal: AbortSignal): Promise<ProcessResult> => {
    await workers.get(id) // the worker of a cancelled run may still be ending
    signal.throwIfAborted()
    const record = store.withRepairedAudio(id)
    const job = await createJob(record)
    signal.throwIfAborted()
    return runWorker(job, signal, ({ stage, done, total }) => {
      const etaSec = secondsLeft({ stage, done, total }, record.durationSec)
      if (!signal.aborted) deps.emitProgress({ meetingId: id, stage, done, total, etaSec })
    })
  }

  const saveResult = (id: string, { segments, runs, clusters, diarMs, sttMs }: ProcessResult): void => {
    const record: MeetingRecord = {
      ...store.getOrThrow(id),
      models: meetingModels(),
      segments,
      runs,
      clusters: labelClusters(clusters, deps.loadProfiles()),
      log: { diarMs, sttMs, threads },
    }
    store.save({ ...record, minutesDigest: minutesDigest(record) })
  }

  /** Ends the job at once. Its worker thread ends a little later. */
  const abortJob = (id: string): boolean => {
    jobs.get(id)?.abort(meetingError(CANCELLED))
    return jobs.delete(id)
  }

  return {
    validate,

    isProcessing: (id: string): boolean => jobs.has(id),

    async process(id: string): Promise<void> {
      validate(id)
      const job = new AbortController()
      const { signal } = job
      jobs.set(id, job)
      let done: MeetingRecord
      try {
        setStatus(id, 'processing')
        const result = await bounded(run(id, signal), { signal })
        signal.throwIfAborted()
        saveResult(id, result)
        await nextTurn() // Saving the result and writing the minutes in one go would block the engine for a long meeting.
        // No `await` from here to "done", so that no cancel can come in between.
        signal.throwIfAborted()
        done = store.setMinutes(id, deps.writeMinutes(store.getOrThrow(id)))
      } catch (error) {
        signal.throwIfAborted()
        jobs.delete(id)
        const message = failureText(error)
        setStatus(id, message === MODELS_MISSING ? 'recorded' : 'failed', message)
        throw error
      }
      // Outside the `try`, since the audio may already be deleted: a failure here must not set the meeting to "failed".
      jobs.delete(id)
      emitRecord(done)
      log(`[meeting] ${JSON.stringify(summaryOf(done))}`)
    },

    cancel(id: string): void {
      if (abortJob(id)) setStatus(id, 'recorded')
    },

    /** Ends every job but keeps the status. The next start sets these meetings to "recorded". */
    async stop(): Promise<void> {
      for (const id of jobs.keys()) abortJob(id)
      await Promise.all(workers.values())
    },
  }
}

/** Figures about the processing of a meeting, for the log. */
const summaryOf = ({ id, durationSec, log, clusters, segments, runs, captureGaps }: MeetingRecord) => ({
  id8: id.slice(0, 8),
  audioSec: Math.round(durationSec),
  threads: log.threads,
  diarMs: log.diarMs,
  sttMs: log.sttMs,
  speakers: clusters.length,
  segments: segments.length,
  runsUnder8s: runs.filter((run) => lengthOf(run) < SHORT_RUN_SEC).length,
  matched: clusters.filter(({ profileId }) => profileId).length,
  captureGaps,
})
