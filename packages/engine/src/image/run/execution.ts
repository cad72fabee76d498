import type { FlowNode } from '@pelmoria/contract'
import type { NodeInputs } from '../flow/flow-value'
import type { NodeKind } from '../flow/node-kind'
import type { Step } from '../spend/spend-rows'
import type { RunOptions, RunPc } from './run-options'

/** What a node's model calls have cost so far. */
export interface Spending {
  usd: number
  /** The part that was booked while the node ran, as for video clips. The rest is booked when the node ends. */
  bookedUsd: number
  /** A call was interrupted, so its cost is unknown. */
  cutOff: boolean
  /** Credits pay for the node. */
  paidWithCredits: boolean
}

/** One running node. */
export interface Execution {
  options: RunOptions
  pc: RunPc
  node: FlowNode
  kind: NodeKind
  inputs: NodeInputs
  /** The cache key. It identifies the node's results and its clip. */
  key: string
  /** Identifies the node in the ledger. */
  step: Step
  signal: AbortSignal
  spending: Spending
  /** Whether the clip shall still be made if the run is stopped now. */
  keepsClip(): boolean
  note(text?: string, pcName?: string): void
}
