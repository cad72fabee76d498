/*
 * Lists the speech models that can be downloaded, with the exact sizes and digests against which
 * the files are checked. `huggingFace` turns a short description of a hub repository into a
 * `SpeechModel` by adding the addresses and the total size. The downloader and the manager work
 * from these entries alone, and other code refers to a model by its id.
 */
import type { MeetingModelIds } from '@pelmoria/contract'
import { fileUrl, listingUrl } from '../../model-hub'

export interface ModelFile {
  name: string
  url: string
  /**
   * Must be exact: a download of any other length fails, and a file on disk with another size
   * makes the model count as missing.
   */
  sizeBytes: number
  /** If missing, the digest comes from the hub's listing of the pinned revision. */
  sha256?: string
}

export interface SpeechModel {
  /**
   * Also the name of the model's folder on disk, so a changed id makes an existing download count
   * as missing.
   */
  id: string
  label: string
  /**
   * Downloaded in this order. `meetingModelFile` returns the path of the first one, so a model
   * that is loaded as a single file must have that file in front.
   */
  files: ModelFile[]
  /**
   * The sum over all files, by which the downloaded bytes are divided to get the progress.
   */
  sizeBytes: number
  listingUrl: string
}

interface HubModel extends Pick<SpeechModel, 'id' | 'label'> {
  repo: string
  /**
   * A commit, not a branch, so that the content behind the addresses keeps matching the sizes and
   * digests listed here.
   */
  revision: string
  files: Omit<ModelFile, 'url'>[]
}

export const huggingFace = ({ id, label, repo, revision, files }: HubModel): SpeechModel => ({
  id,
  label,
  files: files.map((file) => ({ ...file, url: `${fileUrl(repo, revision, file.name)}?download=true` })),
  sizeBytes: files.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0),
  listingUrl: listingUrl(repo, revision),
})

export const SEGMENTATION_MODEL_ID = 'pyannote-segmentation-3-0'
export const EMBEDDING_MODEL_ID = 'speaker-embedding-campplus-zh-en'
export const LOCAL_STT_MODEL_ID = 'faster-whisper-large-v3-turbo'
export const MEETING_MODEL_IDS = [SEGMENTATION_MODEL_ID, EMBEDDING_MODEL_ID, LOCAL_STT_MODEL_ID] as const

export const meetingModels = (): MeetingModelIds => ({
  segmentation: SEGMENTATION_MODEL_ID,
  embedding: EMBEDDING_MODEL_ID,
  stt: LOCAL_STT_MODEL_ID,
})

/**
 * The small files of the last model carry no digest, so downloading it first needs the hub's
 * listing; the other two models do without that request.
 */
export const SPEECH_MODELS: readonly SpeechModel[] = [
  huggingFace({
    id: SEGMENTATION_MODEL_ID,
    label: '화자 구간 모델',
    repo: 'csukuangfj/sherpa-onnx-pyannote-segmentation-3-0',
    revision: '9403a6902bb58e3d5ae8c7e77c3422de279db2e0',
    files: [
      {
        name: 'model.onnx',
        sizeBytes: 5_992_913,
        sha256: '220ad67ca923bef2fa91f2390c786097bf305bceb5e261d4af67b38e938e1079',
      },
    ],
  }),
  huggingFace({
    id: EMBEDDING_MODEL_ID,
    label: '목소리 특징 모델',
    repo: 'csukuangfj/speaker-embedding-models',
    revision: '0743f301363dec56491a490f6d6cbc9d67f9a3bf',
    files: [
      {
        name: '3dspeaker_speech_campplus_sv_zh_en_16k-common_advanced.onnx',
        sizeBytes: 28_281_164,
        sha256: 'aa3cfc16963a10586a9393f5035d6d6b57e98d358b347f80c2a30bf4f00ceba2',
      },
    ],
  }),
  huggingFace({
    id: LOCAL_STT_MODEL_ID,
    label: '받아쓰기 모델',
    repo: 'dropbox-dash/faster-whisper-large-v3-turbo',
    revision: '0a363e9161cbc7ed1431c9597a8ceaf0c4f78fcf',
    files: [
      { name: 'config.json', sizeBytes: 2263 },
      { name: 'preprocessor_config.json', sizeBytes: 340 },
      { name: 'tokenizer.json', sizeBytes: 2_710_337 },
      { name: 'vocabulary.json', sizeBytes: 1_068_114 },
      {
        name: 'model.bin',
        sizeBytes: 1_617_884_929,
        sha256: 'e76620f83d5f5b69efd3d87e3dc180c1bd21df9fbebacfd4335e5e1efcc018da',
      },
    ],
  }),
]
