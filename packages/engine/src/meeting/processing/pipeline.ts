// The work of the meeting worker: who spoke when, what they said, and what each voice sounds like.
import { setImmediate as nextTurn } from 'node:timers/promises'
import {
  type DiarSegment,
  MEETING_SAMPLE_RATE,
  type SpeakerCluster,
  type SpeakerRun,
} from '@pelmoria/contract'
import { assignWordsToRuns, buildSpeakerRuns, renumberSpeakers, retryWindow } from '../speakers/runs'
import { lengthOf, roundToMs } from '../speakers/seconds'
import { meanEmbedding } from '../speakers/vectors'
import { pieceText } from '../stt/spoken-text'
import { WhisperProcess } from '../stt/whisper-process'
import { readWavPcm16 } from '../wav'
import { type DiarizationWork, diarizeInChild } from './diarization'
import type { ProcessResult } from './messages'
import { loadSpeechLibrary, modelSettings } from './speech-library'

/** If a speaker's run of at least this length got no text, it is transcribed again on its own. */
const RETRY_MIN_RUN_SEC = 1.5
/**
 * A speaker below this total still becomes a cluster, but with a null embedding.
 */
const MIN_CLUSTER_SPEECH_SEC = 3
/**
 * Applies to each segment: ten segments of 0.5 s pass the 3 s total, yet none is embedded, so that
 * embedding is null too.
 */
const MIN_EMBED_SEGMENT_SEC = 1
const MAX_EMBED_SEGMENTS = 40

interface Work extends DiarizationWork {
  samples: Float32Array
}

/**
 * Diarisation comes first because its segments feed both later steps. An error or a cancel in any
 * step rejects the whole, so no partial result is returned.
 */
export const processMeetingAudio = async (given: DiarizationWork): Promise<ProcessResult> => {
  const [segments, diarMs] = await timed(() => diarize(given))
  await throwIfCancelled(given.signal)
  // Read only now, so that the child process and this thread never both hold the recording in memory.
  const work = { ...given, samples: readWavPcm16(given.job.wavPath) }
  const [runs, sttMs] = await timed(() => transcribeRuns(work, buildSpeakerRuns(segments)))
  return { segments, runs, clusters: await embedClusters(work, segments), diarMs, sttMs }
}

/**
 * A step that rejects passes its error on and yields no time.
 */
const timed = async <T>(step: () => Promise<T>): Promise<[T, number]> => {
  const begin = performance.now()
  return [await step(), Math.round(performance.now() - begin)]
}

/** Lets a pending cancel message arrive, and throws if there was one. */
const throwIfCancelled = async (signal: AbortSignal): Promise<void> => {
  // A resolved promise would not be enough: its continuation runs before the event loop gets to
  // any message.
  await nextTurn()
  signal.throwIfAborted()
}

/** The library's last segment may end after the recording; `subarray` stops at the end. */
const samplesOf = (samples: Float32Array, { start, end }: { start: number; end: number }): Float32Array =>
  samples.subarray(Math.max(0, Math.floor(start * MEETING_SAMPLE_RATE)), Math.ceil(end * MEETING_SAMPLE_RATE))

const diarize = async (work: DiarizationWork): Promise<DiarSegment[]> => {
  const found = await diarizeInChild(work)
  return renumberSpeakers(
    found.map(({ start, end, speaker }) => ({ start: roundToMs(start), end: roundToMs(end), speaker })),
  )
}

const transcribeRuns = async (
  { job, samples, signal, onProgress }: Work,
  runs: DiarSegment[],
): Promise<SpeakerRun[]> => {
  // Without speech there is nothing to assign words to, so Whisper is not started and this stage
  // reports no progress.
  if (runs.length === 0) return []
  const recordingSec = Math.round(samples.length / MEETING_SAMPLE_RATE)
  // One more second, so that the stage reaches 100% only after the second pass.
  const total = recordingSec + 1

  // Nothing may be awaited between this check and the listener below, since a listener added to an
  // aborted signal is not called.
  await throwIfCancelled(signal)
  const whisper = new WhisperProcess(job.stt)
  signal.addEventListener('abort', () => void whisper.kill())
  try {
    // The whole recording goes first, with offset 0, so that word times and run times share one
    // origin.
    const whole = await whisper.transcribe({ wav: job.wavPath, offsetSec: 0, words: true }, (sec) =>
      onProgress({ stage: 'stt', done: Math.min(Math.round(sec), recordingSec), total }),
    )
    const texts = assignWordsToRuns(
      runs,
      whole.flatMap(({ words = [] }) => words),
    )

    for (const [index, run] of runs.entries()) {
      // Rounded before comparing, since 2.3 - 0.8 gives 1.4999999999999998, which would miss the
      // limit of 1.5.
      if (texts[index] || roundToMs(lengthOf(run)) < RETRY_MIN_RUN_SEC) continue
      await throwIfCancelled(signal)
      // The first run has no previous neighbour and the last no next one; the window then gets
      // undefined for it.
      const window = retryWindow(run, runs[index - 1], runs[index + 1])
      const alone = await whisper.transcribe({
        pcm: samplesOf(samples, window),
        offsetSec: window.start,
        words: false,
      })
      texts[index] = pieceText(alone.map(({ text }) => text))
    }
    // Sent even if no run needed a retry. For 60 s of audio the first pass stops at 60 of 61, and
    // this makes it 61.
    onProgress({ stage: 'stt', done: total, total })
    return runs.map((run, index) => ({ ...run, text: texts[index] ?? '', lang: '' }))
  } finally {
    // Runs after success, failure and cancel alike, so no Whisper process outlives this stage.
    await whisper.kill()
  }
}

const embedClusters = async (work: Work, segments: DiarSegment[]): Promise<SpeakerCluster[]> => {
  const { job, samples, sherpaModulePath, signal, onProgress } = work
  // Needs the numeric comparison, since the default sort compares as text and puts 10 before 2.
  const speakers = [...new Set(segments.map(({ speaker }) => speaker))].sort((a, b) => a - b)
  if (speakers.length === 0) return []
  const library = loadSpeechLibrary(sherpaModulePath)
  const extractor = library.createSpeakerEmbeddingExtractor({
    model: job.models.embedding,
    ...modelSettings(job.threads),
  })
  // Each segment gets a stream of its own, which is marked as finished before the embedding is
  // computed. The cost is one blocking call on this thread.
  const embed = (segment: DiarSegment): number[] => {
    const stream = library.speakerEmbeddingExtractorCreateStream(extractor)
    library.acceptWaveformOnline(stream, {
      samples: samplesOf(samples, segment),
      sampleRate: MEETING_SAMPLE_RATE,
    })
    library.inputFinished(stream)
    return Array.from(library.speakerEmbeddingExtractorComputeEmbedding(extractor, stream, false))
  }

  const clusters: SpeakerCluster[] = []
  for (const speaker of speakers) {
    const own = segments.filter((segment) => segment.speaker === speaker)
    const seconds = roundToMs(own.reduce((sum, segment) => sum + lengthOf(segment), 0))
    const vectors: number[][] = []
    // Embedding blocks the thread, so a cancel can only arrive between segments. A speaker with
    // too little speech skips the loop but still counts as progress.
    for (const segment of seconds >= MIN_CLUSTER_SPEECH_SEC ? segmentsToEmbed(own) : []) {
      await throwIfCancelled(signal)
      vectors.push(embed(segment))
    }
    clusters.push({ speaker, seconds, embedding: vectors.length > 0 ? meanEmbedding(vectors) : null })
    onProgress({ stage: 'embed', done: clusters.length, total: speakers.length })
  }
  return clusters
}

/**
 * Takes the longest segments first, so the cap drops the shortest. `filter` returns a new array,
 * so the sort leaves the caller's order alone.
 */
const segmentsToEmbed = (segments: DiarSegment[]): DiarSegment[] =>
  segments
    .filter((segment) => roundToMs(lengthOf(segment)) >= MIN_EMBED_SEGMENT_SEC)
    .sort((a, b) => lengthOf(b) - lengthOf(a))
    .slice(0, MAX_EMBED_SEGMENTS)
