import { createRequire } from 'node:module'
import type { DiarSegment } from '@pelmoria/contract'

interface ModelSettings {
  numThreads: number
  debug: 0
  provider: 'cpu'
}

export const modelSettings = (numThreads: number): ModelSettings => ({
  numThreads,
  debug: 0,
  provider: 'cpu',
})

type Handle = object

/**
 * The native module of sherpa-onnx. Its JavaScript wrapper lacks the asynchronous diarisation, the only one that
 * reports progress and leaves the thread free for messages.
 */
interface SpeechLibrary {
  createOfflineSpeakerDiarization(config: {
    segmentation: ModelSettings & { pyannote: { model: string } }
    embedding: ModelSettings & { model: string }
    /** With `numClusters: -1` the threshold decides how many speakers there are. */
    clustering: { numClusters: number; threshold: number }
    minDurationOn: number
    minDurationOff: number
  }): Handle
  offlineSpeakerDiarizationProcessAsync(
    diarization: Handle,
    samples: Float32Array,
    onProgress: (done: number, total: number) => number,
  ): Promise<DiarSegment[]>
  createSpeakerEmbeddingExtractor(config: ModelSettings & { model: string }): Handle
  speakerEmbeddingExtractorCreateStream(extractor: Handle): Handle
  acceptWaveformOnline(stream: Handle, audio: { samples: Float32Array; sampleRate: number }): void
  inputFinished(stream: Handle): void
  speakerEmbeddingExtractorComputeEmbedding(
    extractor: Handle,
    stream: Handle,
    externalBuffer: false,
  ): Float32Array
}

export const loadSpeechLibrary = (sherpaModulePath: string | undefined): SpeechLibrary => {
  if (!sherpaModulePath) throw new Error('workerData.sherpaModulePath is required')
  return createRequire(import.meta.url)(sherpaModulePath)
}
