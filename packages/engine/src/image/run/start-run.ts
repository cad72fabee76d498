import { topoOrder } from '../graph-files/topo-order'
import { GraphRun } from './graph-run'
import type { RunHandle, RunOptions, RunPc } from './run-options'

/**
 * Starts a validated graph. No node begins before the caller has the handle. Clips that a service is already making
 * continue after `suspend`, and with `keepsClips` also after `cancel`.
 */
export const startRun = (options: RunOptions, pc: RunPc): RunHandle => {
  const order = topoOrder(options.graph.nodes, options.graph.edges)
  if (!order) throw new Error('the graph has a cycle')
  const run = new GraphRun(options, pc, order)
  queueMicrotask(() => run.startNodes())
  return {
    run: run.copy(),
    cancel: () => run.stop(options.keepsClips === true),
    suspend: () => run.stop(true),
    done: run.done,
  }
}
