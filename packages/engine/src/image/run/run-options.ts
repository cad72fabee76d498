import type { FlowGraph, FlowNode, FlowRun } from '@pelmoria/contract'
import type { CreditMeter } from '../flow/credit-meter'
import type { MediaValue, NodeInputs } from '../flow/flow-value'
import type { MediaBytes } from '../flow/media-bytes'
import type { BlenderRunner, FfmpegRunner } from '../flow/media-runners'
import type { ModelAdapter, ModelFetch } from '../flow/model-adapter'
import type { ClipJobs } from '../jobs/clip-jobs'
import type { Pixels } from '../pixels/pixels'
import type { ImageSpend } from '../spend/image-spend'

/** A node to run on another PC. */
export interface RemoteNodeCall {
  node: FlowNode
  inputs: NodeInputs
  /** The other PC's id. */
  pc: string
  /** Runs the node again even if the other PC has stored a result. */
  force: boolean
  /** The graph's name. */
  graph: string
  by: 'ai' | 'person'
  estimateUsd: number
  signal: AbortSignal
  /** Shows a text on the node, or removes it. `pcName` adds the other PC's name. */
  note(text?: string, pcName?: string): void
  /** Called when the other PC has begun and may have to pay. */
  begun(): void
}

export interface RemoteResult {
  images: MediaBytes[]
  costUsd: number
  partial?: string
}

/** What a PC provides to all runs. */
export interface RunPc {
  models: readonly ModelAdapter[]
  /** The person's key of a provider. */
  keyFor(provider: string): string | null | undefined
  /** Creates a meter for each call that is paid with credits. */
  meter?: () => CreditMeter
  fetch: ModelFetch
  pixels: Pixels
  spend: ImageSpend
  /** Makes clips, which outlive their run. */
  clips: Pick<ClipJobs, 'make' | 'leaveToOtherPc'>
  /** Runs nodes on the person's other PCs. */
  remote?(call: RemoteNodeCall): Promise<RemoteResult>
  ffmpeg?(): FfmpegRunner | undefined
  blender?(): BlenderRunner | undefined
  now(): number
}

export interface RunOptions {
  id: string
  /** Null for a node that another PC sent. */
  sessionKey: string | null
  /** The conversation's folder. */
  cwd: string
  /** The graph's name. */
  name: string
  /** Validated. */
  graph: FlowGraph
  /** Ids of nodes that run even if their result is stored. */
  force: readonly string[]
  by: 'ai' | 'person'
  /** The plan's price. */
  estimateUsd: number
  /** The planned price of each node. Nobody has agreed to pay more. */
  prices: ReadonlyMap<string, number>
  /** For a node that needs the same clip as another: the node under which the ledger has that clip. */
  clipPayers?: ReadonlyMap<string, string>
  /** The providers whose pictures are paid with credits. */
  credited: ReadonlySet<string>
  /** Receives a copy of the record after every change. */
  onChange?(run: FlowRun): void
  /** Appends pictures to a document of the conversation. */
  doc?(name: string, values: readonly MediaValue[]): Promise<void>
  /** After a restart: only waits for saved clip jobs, and pays for nothing new. */
  resumeOnly?: boolean
  /** The nodes whose scripts the person has approved. Without it, all scripts may run. */
  allowCode?: ReadonlySet<string>
  /** Clips that are being made continue after the run is cancelled. A repeated request gets them. */
  keepsClips?: boolean
}

export interface RunHandle {
  /** The run's record as it was before the first node started. */
  run: FlowRun
  /** Stops the run and cancels its clips. */
  cancel(): void
  /** Stops the run. Its clips go on being made, for a later run. */
  suspend(): void
  /** The final record. */
  done: Promise<FlowRun>
}
