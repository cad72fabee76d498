// Finds out who spoke when. The library's call takes minutes and cannot be interrupted, and terminating a thread during
// the call aborts the whole application. So the worker runs it in a child process, which can be killed.
import type { DiarSegment } from '@pelmoria/contract'
import { startStoppable } from '../../process'
import { readWavPcm16 } from '../wav'
import type { FromWorker, ProcessJob, StageProgress } from './messages'
import { loadSpeechLibrary, modelSettings } from './speech-library'

const CLUSTERING_THRESHOLD = 0.5

interface Request {
  job: ProcessJob
  sherpaModulePath: string | undefined
}

type Answer = Extract<FromWorker, { type: 'progress' | 'error' }> | { type: 'found'; segments: DiarSegment[] }

export interface DiarizationWork extends Request {
  /** The script that calls `serveDiarization` when it runs as a process. */
  program: string
  signal: AbortSignal
  onProgress(progress: StageProgress): void
}

/** Resolves or rejects only after the child has ended. */
export const diarizeInChild = async ({
  program,
  job,
  sherpaModulePath,
  signal,
  onProgress,
}: DiarizationWork): Promise<DiarSegment[]> => {
  const { child, ended, stop } = startStoppable(process.execPath, [program], {
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
    signal,
    graceMs: 0,
    inBackground: true,
  })
  let last: Answer | undefined
  child?.on('message', (answer: Answer) => {
    if (last) return // Progress messages can still arrive after the result.
    if (answer.type === 'progress') return onProgress(answer)
    last = answer
    stop()
  })
  // If the message cannot be sent, the child's exit explains why.
  child?.send?.({ job, sherpaModulePath } satisfies Request, () => {})
  const { code, signal: endedBy, error } = await ended
  if (error) throw error
  if (last?.type === 'found') return last.segments
  throw new Error(last?.type === 'error' ? last.error : `meeting_worker_exited:${code ?? endedBy}`)
}

/** Runs in the child process. The child ends together with the application. */
export const serveDiarization = (): void => {
  const end = () => process.kill(process.pid, 'SIGKILL')
  const send = (answer: Answer) => process.send?.(answer, (error: Error | null) => error && end())
  process.once('disconnect', end)
  process.on('message', (request: Request) =>
    diarize(request, (done, total) => send({ type: 'progress', stage: 'diarize', done, total })).then(
      (segments) => send({ type: 'found', segments }),
      (error: Error) => send({ type: 'error', error: error.message }),
    ),
  )
}

/** Keeps the library's objects referenced. If they were garbage-collected during its call, the process would crash. */
const held: object[] = []

const diarize = async (
  { job, sherpaModulePath }: Request,
  onProgress: (done: number, total: number) => void,
): Promise<DiarSegment[]> => {
  const samples = readWavPcm16(job.wavPath)
  const library = loadSpeechLibrary(sherpaModulePath)
  const diarization = library.createOfflineSpeakerDiarization({
    segmentation: { pyannote: { model: job.models.segmentation }, ...modelSettings(job.threads) },
    embedding: { model: job.models.embedding, ...modelSettings(job.threads) },
    clustering: { numClusters: job.numClusters ?? -1, threshold: CLUSTERING_THRESHOLD },
    minDurationOn: 0.2,
    minDurationOff: 0.5,
  })
  held.push(diarization, samples)
  return library.offlineSpeakerDiarizationProcessAsync(diarization, samples, (done, total) => {
    onProgress(done, total)
    return 0
  })
}
