import type { FlowNode } from '@pelmoria/contract'
import type { NodeInputs } from '../flow/flow-value'
import type { NodeKind } from '../flow/node-kind'
import type { RunOptions } from './run-options'

/** What a node's model calls have cost. */
export interface Spending {
  usd: number
  /** The part that has been booked: a video job's price is booked at once, the rest when the node ends. */
  bookedUsd: number
  /** Credits pay for the node. */
  credited: boolean
}

/** One node at work. */
export interface Execution {
  options: RunOptions
  node: FlowNode
  kind: NodeKind
  inputs: NodeInputs
  /** Names the node's results, and its video job. */
  key: string
  signal: AbortSignal
  spending: Spending
  /** Whether a video job stays when the run is stopped now. */
  keepsJobs(): boolean
  note(text?: string, pcName?: string): void
  /** Told of work that goes on although the node has ended. */
  onLeftBehind(work: Promise<unknown>): void
}
