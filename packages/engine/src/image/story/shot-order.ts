import type { FlowGraph, FlowNode } from '@pelmoria/contract'
import { storyIds } from './story-record'

/** The shots in the order of the film, followed by unused ones. */
export const shotOrder = ({ nodes, edges }: FlowGraph): FlowNode[] => {
  const byId = new Map(nodes.map((node) => [node.id, node]))
  /** Finds the shot behind a clip, which can pass through other nodes such as a trim. */
  const shotAbove = (id: string): FlowNode | undefined => {
    const node = byId.get(id)
    if (node?.kind === 'shot') return node
    const entering = (port: string) => edges.find((edge) => edge.to === id && edge.port === port)
    const edge = entering('prompt') ?? entering('video')
    return edge && shotAbove(edge.from)
  }
  const ends = [storyIds.cut, storyIds.board].flatMap((end) => edges.filter(({ to }) => to === end))
  const shown = ends.flatMap(({ from }) => shotAbove(from) ?? [])
  return [...new Set([...shown, ...nodes.filter(({ kind }) => kind === 'shot')])]
}
