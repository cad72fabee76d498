import type { FlowRun } from '@pelmoria/contract'
import { resultPath } from '../cache/result-path'
import type { LiveRuns } from './live-runs'
import { allRuns } from './run-history'

/** Finds the newest existing file that a graph's node has made. */
export type FindNodeFile = (graph: string, node: string) => string | undefined

const keyOf = (graph: string, node: string): string => `${graph}\0${node}`

/** Reads the whole history, because a film may use files older than the runs that the screen lists. */
export const nodeFiles = async (cwd: string, runs: LiveRuns): Promise<FindNodeFile> => {
  // Read the live runs before the history. Otherwise a run that ends in between would be in neither list.
  const live = runs.inFolder(cwd).reverse()
  const filesByNode = new Map<string, string[]>()
  /** Must be called for the oldest run first, so that each node's newest files come first. */
  const add = ({ graph, nodes }: FlowRun) => {
    for (const [node, { files = [] }] of Object.entries(nodes)) {
      const key = keyOf(graph, node)
      const results = files.filter((file) => file.startsWith('results/'))
      if (results.length > 0) filesByNode.set(key, [...results, ...(filesByNode.get(key) ?? [])])
    }
  }
  for (const run of await allRuns(cwd)) add(run)
  for (const run of live) add(run)
  return (graph, node) => {
    for (const file of filesByNode.get(keyOf(graph, node)) ?? []) {
      const found = resultPath(cwd, file)
      if (found) return found
    }
    return undefined
  }
}
