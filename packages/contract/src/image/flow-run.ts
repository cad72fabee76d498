export const RUN_STATUSES = ['running', 'done', 'failed', 'cancelled'] as const
export type RunStatus = (typeof RUN_STATUSES)[number]

export const NODE_STATES = ['waiting', 'running', 'done', 'cached', 'failed', 'skipped', 'cancelled'] as const
export type NodeState = (typeof NODE_STATES)[number]

export interface FlowRunNode {
  state: NodeState
  costUsd: number
  /** Paths relative to the image folder, such as "results/NAME". */
  files?: string[]
  /** Why the node failed, or what is missing from an incomplete result. */
  error?: string
  note?: string
  /** Name of the other PC that runs the node. */
  pc?: string
}

export interface FlowRun {
  id: string
  /** The graph's name. */
  graph: string
  status: RunStatus
  startedAt: number
  endedAt: number | null
  estimateUsd: number
  /** 0 while it runs. */
  costUsd: number
  /** The part of the cost that was paid with credits. */
  creditUsd?: number
  /** The possible further cost of clips that their providers still make after the run has ended. */
  clipsUsd?: number
  by: 'ai' | 'person'
  /** In execution order. */
  nodes: Record<string, FlowRunNode>
}

/** A result file of the conversation's runs. */
export interface ResultEntry {
  file: string
  graph: string
  nodeId: string
  runId: string
  /** A small JPEG in base64. */
  preview: string | null
  at: number
}
