// What two PCs say to each other inside a sealed box.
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

/** Which job it is, and the ids of both PCs. */
export interface PcJobAddress {
  job: string
  from: string
  to: string
}

/** Asks for one node of a graph. `Value` is how this side holds texts and files. */
export interface PcJobRequest<Value> extends PcJobAddress {
  v: 1
  node: Pick<FlowNode, 'id' | 'model'> & { kind: string; params?: FlowNode['params'] }
  /** By port. */
  inputs: Record<string, Value[]>
  /** A kept result does not count. */
  force: boolean
  /** The graph's name. */
  graph: string
  by: 'ai' | 'person'
  estimateUsd: number
}

/** `Media` is how this side holds files. */
export type PcJobAnswer<Media> =
  | { v: 1; job: string; ok: true; images: Media[]; costUsd: number; partial?: string }
  /** `costUsd` is what the work has cost all the same, or may still cost. Older PCs do not tell it. */
  | { v: 1; job: string; ok: false; error: string; costUsd?: number }
