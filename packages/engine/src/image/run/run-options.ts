import type { FlowGraph, FlowNode, FlowRun } from '@pelmoria/contract'
import type { CreditMeter } from '../flow/credit-meter'
import type { Sleep } from '../flow/default-sleep'
import type { MediaValue, NodeInputs } from '../flow/flow-value'
import type { MediaBytes } from '../flow/media-bytes'
import type { BlenderRunner, FfmpegRunner } from '../flow/media-runners'
import type { ModelAdapter, ModelFetch } from '../flow/model-adapter'
import type { SpentUsd } from '../flow/spent-usd'
import type { JobIndex } from '../jobs/job-index'
import type { Pixels } from '../pixels/pixels'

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
}

export interface RemoteResult {
  images: MediaBytes[]
  costUsd: number
  partial?: string
}

export interface RunOptions {
  id: string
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
  models: readonly ModelAdapter[]
  /** The person's own key of a provider. */
  keyFor(provider: string): string | null | undefined
  fetch: ModelFetch
  /** Makes a fresh meter for each call; absent where the person pays with a key. */
  credit?(provider: string): (() => CreditMeter) | undefined
  pixels: Pixels
  now(): number
  /** Gets a copy of the record after every change. */
  onChange(run: FlowRun): void
  /** Books what a node has spent, once. */
  onNodeCost?(spent: SpentUsd): void
  /** Runs nodes on the person's other PCs. */
  remote?(call: RemoteNodeCall): Promise<RemoteResult>
  /** Appends pictures to a document of the conversation. */
  doc?(name: string, values: readonly MediaValue[]): Promise<void>
  ffmpeg?(): FfmpegRunner | undefined
  blender?(): BlenderRunner | undefined
  jobs?: JobIndex
  sessionKey?: string
  /** After a restart: nothing that costs money begins, saved video jobs are waited for. */
  resumeOnly?: boolean
  /** The nodes whose program text the person has approved; without it all may run. */
  allowCode?: ReadonlySet<string>
  videoPollMs?: number
  sleep?: Sleep
  /** How many nodes run at once. */
  concurrency?: number
  /** A cancelled run leaves its video jobs to the next one, as a suspended run does. */
  abortKeepsJobs?: boolean
}

export interface RunHandle {
  /** The record before the first node starts. */
  run: FlowRun
  /** Stops the run and gives up its video jobs. */
  cancel(): void
  /** Stops the run; its video jobs are saved for a later one. */
  suspend(): void
  /** The final record. */
  done: Promise<FlowRun>
  /**
   * Comes after `done`, once no video model still owes the answer to a submission: only then its job is saved or called
   * off. A quit gives it a few seconds.
   */
  settled: Promise<void>
}
