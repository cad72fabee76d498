// The records that two PCs exchange inside encrypted boxes.
import type { FlowNode } from '@pelmoria/contract'

export interface WireText {
  type: 'text'
  text: string
}

/** A whole file in base64. */
export interface WireMedia {
  mediaType: string
  data: string
}

/** The id of the job and of both PCs. */
export interface PcJobAddress {
  job: string
  from: string
  to: string
}

/** A request to run one node of a graph. `Value` is one input: text, or media as bytes or as a file. */
export interface PcJobRequest<Value> extends PcJobAddress {
  v: 1
  node: Pick<FlowNode, 'id' | 'model'> & { kind: string; params?: FlowNode['params'] }
  /** Inputs by port. */
  inputs: Record<string, Value[]>
  /** Ignores a stored result. */
  force: boolean
  /** The graph's name. */
  graph: string
  by: 'ai' | 'person'
  estimateUsd: number
}

/** `Media` is a path on the PC that ran the job, and bytes on the PC that asked for it. */
export type PcJobAnswer<Media> =
  | { v: 1; job: string; ok: true; images: Media[]; costUsd: number; partial?: string }
  /** `costUsd` is what the failed work has cost or may still cost. Older versions omit it. */
  | { v: 1; job: string; ok: false; error: string; costUsd?: number }
