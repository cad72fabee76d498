import type { NodeKindName } from './node-kind-names'

/** The folder for graphs and their results, inside the conversation's working folder. */
export const IMAGE_DIR = '.pelmoria/image'

/** The type of value that an edge carries. A "mask" is a greyscale picture in which white selects. */
export type ValueType = 'text' | 'image' | 'video' | 'audio' | 'mask'

export interface FlowNode {
  id: string
  kind: NodeKindName
  params: Record<string, unknown>
  /** "local", "cloud", or "pc:" and the id of another PC of the person. */
  where: string
  /** "provider/model", for the kinds that call one. */
  model?: string
  pos?: { x: number; y: number }
}

export interface FlowEdge {
  from: string
  to: string
  /** The name of the target's input port. */
  port: string
  type: ValueType
}

/** A generation graph as it is stored, after validation has normalised it. */
export interface FlowGraph {
  title?: string
  nodes: FlowNode[]
  edges: FlowEdge[]
}

/** A graph file. */
export interface GraphEntry {
  name: string
  /** Null when the file is invalid; `error` says why. */
  graph: FlowGraph | null
  error?: string
  /** The file's modification time. A save sends it as `base`. */
  updatedAt: number
}
