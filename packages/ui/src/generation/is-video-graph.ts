import { type FlowGraph, isOneOf, STORY_KINDS, VIDEO_KINDS } from '@pelmoria/contract'

const KINDS = [...VIDEO_KINDS, ...STORY_KINDS] as const

/** Whether the graph makes a video or a sound, or tells a story. False if it cannot be read. */
export const isVideoGraph = (graph: FlowGraph | null | undefined): boolean =>
  graph?.nodes.some(({ kind }) => isOneOf(KINDS, kind)) ?? false
