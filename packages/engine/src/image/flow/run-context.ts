import type { FlowNode } from '@pelmoria/contract'
import type { Pixels } from '../pixels/pixels'
import type { FlowValue, MediaValue, NodeInputs } from './flow-value'
import type { MediaBytes, MediaFile } from './media-bytes'
import type { BlenderRunner, FfmpegRunner } from './media-runners'
import type { MadeImages, ModelAdapter, ModelRequest, SoundRequest, VideoRequest } from './model-adapter'

/** What a node works with while it runs. Made for each execution. */
export interface RunContext {
  node: FlowNode
  inputs: NodeInputs
  /** The conversation's folder. */
  cwd: string
  graphName: string
  /** Absent for kinds that are not paid. */
  model?: ModelAdapter
  signal: AbortSignal
  /** Decodes, changes and encodes pictures on a thread of its own. */
  pixels: Pixels
  call(model: ModelAdapter, request: ModelRequest): Promise<MadeImages>
  /** The clips are stored already. */
  video(model: ModelAdapter, request: VideoRequest): Promise<{ values: MediaValue[]; costUsd: number }>
  audio(model: ModelAdapter, request: SoundRequest): Promise<{ clips: MediaBytes[]; costUsd: number }>
  /** Stores results of this node. */
  keep(media: readonly (MediaBytes | MediaFile)[]): Promise<MediaValue[]>
  /** Stores a named copy in the graph's outputs folder. */
  save(file: string, media: MediaBytes | MediaFile): Promise<MediaValue>
  /** Appends pictures to a document; absent where the run has no documents. */
  doc?(name: string, values: readonly MediaValue[]): Promise<void>
  /** Absent when the program is not installed. */
  ffmpeg?: FfmpegRunner
  blender?: BlenderRunner
  /** Shows a short text on the node; nothing removes it. */
  note(text?: string): void
  /** A private folder, which is deleted after the node. */
  scratch(): Promise<string>
}

export interface NodeResult {
  values: FlowValue[]
  costUsd: number
  /** Says that less was made than asked for; such a result is not kept for later runs. */
  partial?: string
  /** Stays on the finished node. */
  note?: string
}
