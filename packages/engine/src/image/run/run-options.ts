import type { FlowGraph, FlowNode, FlowRun } from '@pelmoria/contract'
import type { CreditMeter } from '../flow/credit-meter'
import type { Sleep } from '../flow/default-sleep'
import type { MediaValue, NodeInputs } from '../flow/flow-value'
import type { MediaBytes } from '../flow/media-bytes'
import type { BlenderRunner, FfmpegRunner } from '../flow/media-runners'
import type { ModelAdapter, ModelFetch } from '../flow/model-adapter'
import type { VideoJobs } from '../jobs/video-jobs'
import type { Pixels } from '../pixels/pixels'
import type { ImageSpend } from '../spend/image-spend'

/** A node that another PC runs. */
export interface RemoteNodeCall {
  node: FlowNode
  inputs: NodeInputs
  /** The PC's id. */
  pc: string
  /** A result that was kept there does not count. */
  force: boolean
  /** The graph's name. */
  graph: string
  by: 'ai' | 'person'
  estimateUsd: number
  signal: AbortSignal
  /** Shows a text on the node, and the PC's name once it is given; no text removes the old one. */
  note(text?: string, pcName?: string): void
  /** The other PC has begun, and may have to pay. */
  begun(): void
}

export interface RemoteResult {
  images: MediaBytes[]
  costUsd: number
  partial?: string
}

/** What a PC has for every run. */
export interface RunPc {
  models: readonly ModelAdapter[]
  /** The person's own key of a provider. */
  keyFor(provider: string): string | null | undefined
  /** Makes a fresh meter for each call that credits pay. */
  meter?: () => CreditMeter
  fetch: ModelFetch
  pixels: Pixels
  spend: ImageSpend
  /** Has clips made. They outlive their run. */
  clips: Pick<VideoJobs, 'make' | 'leaveToOtherPc'>
  /** Runs nodes on the person's other PCs. */
  remote?(call: RemoteNodeCall): Promise<RemoteResult>
  ffmpeg?(): FfmpegRunner | undefined
  blender?(): BlenderRunner | undefined
  now(): number
  sleep?: Sleep
}

export interface RunOptions {
  id: string
  /** Null for a node that another PC sent. */
  sessionKey: string | null
  /** The conversation's folder. */
  cwd: string
  /** The graph's name. */
  name: string
  /** Checked. */
  graph: FlowGraph
  /** Nodes that run although their result was kept. */
  force: readonly string[]
  by: 'ai' | 'person'
  /** The plan's price. */
  estimateUsd: number
  /** The plan's price of each node. Nobody has agreed to pay more. */
  prices: ReadonlyMap<string, number>
  /** The providers whose pictures credits pay. */
  credited: ReadonlySet<string>
  /** Gets a copy of the record after every change. */
  onChange?(run: FlowRun): void
  /** Appends pictures to a document of the conversation. */
  doc?(name: string, values: readonly MediaValue[]): Promise<void>
  /** After a restart: nothing that costs money begins, saved video jobs are waited for. */
  resumeOnly?: boolean
  /** The nodes whose program text the person has approved; without it all may run. */
  allowCode?: ReadonlySet<string>
  /** Clips are made also when the run is cancelled: the same request, sent again, gets them. */
  keepsClips?: boolean
}

export interface RunHandle {
  /** The record before the first node starts. */
  run: FlowRun
  /** Stops the run and calls its clips off. */
  cancel(): void
  /** Stops the run; its clips are made for a later one. */
  suspend(): void
  /** The final record. */
  done: Promise<FlowRun>
}
