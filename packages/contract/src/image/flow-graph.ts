import type { NodeKindName } from './node-kind-names'

/** Where a conversation's folder keeps its graphs and what they made. */
export const IMAGE_DIR = '.pelmoria/image'

/** What an edge carries. The value on a "mask" edge is a grey picture in which white selects. */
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
  /** An input port of the target. */
  port: string
  type: ValueType
}

/** A generation graph as it is stored: the normal form that validation produces. */
export interface FlowGraph {
  title?: string
  nodes: FlowNode[]
  edges: FlowEdge[]
}

/** One graph file. */
export interface GraphEntry {
  name: string
  /** Null when the file cannot be used; `error` then says why. */
  graph: FlowGraph | null
  error?: string
  /** The file's modification time, which a save names as its base. */
  updatedAt: number
}
