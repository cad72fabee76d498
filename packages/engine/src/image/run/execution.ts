import type { FlowNode } from '@pelmoria/contract'
import type { NodeInputs } from '../flow/flow-value'
import type { NodeKind } from '../flow/node-kind'
import type { Step } from '../spend/spend-rows'
import type { RunOptions, RunPc } from './run-options'

/** What a node's model calls have cost. */
export interface Spending {
  usd: number
  /** The part that was booked at once, as a clip is. The rest is booked when the node ends. */
  bookedUsd: number
  /** A call was cut off, and nobody can tell what it has cost. */
  cutOff: boolean
  /** Credits pay for the node. */
  credited: boolean
}

/** One node at work. */
export interface Execution {
  options: RunOptions
  pc: RunPc
  node: FlowNode
  kind: NodeKind
  inputs: NodeInputs
  /** Names the node's results, and its clip. */
  key: string
  /** As the ledger knows it. */
  step: Step
  signal: AbortSignal
  spending: Spending
  /** Whether a clip is made although the run is stopped now. */
  keepsClip(): boolean
  note(text?: string, pcName?: string): void
}
