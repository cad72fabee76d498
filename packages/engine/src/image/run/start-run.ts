import { topoOrder } from '../graph-files/topo-order'
import { GraphRun } from './graph-run'
import type { RunHandle, RunOptions } from './run-options'

/** Starts a checked graph. No node begins before the caller has the handle. */
export const startRun = (options: RunOptions): RunHandle => {
  const order = topoOrder(options.graph.nodes, options.graph.edges)
  if (!order) throw new Error('the graph has a cycle')
  const run = new GraphRun(options, order)
  queueMicrotask(() => run.pass())
  return {
    run: run.copy(),
    cancel: () => run.stop(options.abortKeepsJobs === true),
    suspend: () => run.stop(true),
    done: run.done,
    settled: run.done.then(() => run.leftBehind()),
  }
}
