import type { FlowNode } from '@pelmoria/contract'
import type { Pixels } from '../pixels/pixels'
import type { FlowValue, MediaValue, NodeInputs } from './flow-value'
import type { MediaBytes, MediaFile } from './media-bytes'
import type { BlenderRunner, FfmpegRunner } from './media-runners'
import type { MadeImages, ModelAdapter, ModelRequest, SoundRequest, VideoRequest } from './model-adapter'

/** What a node's implementation can use. Created for each execution. */
export interface RunContext {
  node: FlowNode
  inputs: NodeInputs
  /** The conversation's folder. */
  cwd: string
  graphName: string
  /** Undefined for kinds that call no model. */
  model?: ModelAdapter
  signal: AbortSignal
  /** Decodes, edits and encodes pictures on a worker thread. */
  pixels: Pixels
  call(model: ModelAdapter, request: ModelRequest): Promise<MadeImages>
  /** Makes videos and stores them. */
  video(model: ModelAdapter, request: VideoRequest): Promise<{ values: MediaValue[]; costUsd: number }>
  /** Makes sounds and stores them. */
  audio(model: ModelAdapter, request: SoundRequest): Promise<{ values: MediaValue[]; costUsd: number }>
  /** Stores results of this node. */
  keep(media: readonly (MediaBytes | MediaFile)[]): Promise<MediaValue[]>
  /** Stores a named copy in the graph's outputs folder. */
  save(file: string, media: MediaBytes | MediaFile): Promise<MediaValue>
  /** Appends pictures to a document. Undefined where the run has no documents. */
  doc?(name: string, values: readonly MediaValue[]): Promise<void>
  /** Undefined when the program is not installed. */
  ffmpeg?: FfmpegRunner
  blender?: BlenderRunner
  /** Shows a short text on the node. Without a text it is removed. */
  note(text?: string): void
  /** A private folder that is deleted when the node has finished. */
  scratch(): Promise<string>
}

export interface NodeResult {
  values: FlowValue[]
  costUsd: number
  /** Says why there are fewer results than requested. Such a result is not reused. */
  partial?: string
  /** A short text that stays on the finished node. */
  note?: string
}
