import type { ResultEntry, Timeline } from '@pelmoria/contract'
import { isAudioFile, isVideoFile } from '../../generation/media-file'

const pairOf = (graph: string, node: string): string => `${graph}\n${node}`

/** Generated clips and sounds that the timeline does not refer to, one for each node of a graph. */
export const unusedResults = ({ media }: Timeline, results: readonly ResultEntry[]): ResultEntry[] => {
  const known = new Set(
    Object.values(media).flatMap((entry) => ('graph' in entry ? [pairOf(entry.graph, entry.node)] : [])),
  )
  return results.filter(({ file, graph, nodeId }) => {
    const pair = pairOf(graph, nodeId)
    if (known.has(pair) || !(isVideoFile(file) || isAudioFile(file))) return false
    known.add(pair)
    return true
  })
}
