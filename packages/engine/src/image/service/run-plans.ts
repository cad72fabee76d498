import { createHash } from 'node:crypto'
import { type FlowGraph, IMAGE_PROVIDERS } from '@pelmoria/contract'
import type { ModelAdapter } from '../flow/model-adapter'
import { readGraph } from '../graph-files/graph-files'
import { pcOf } from '../graph-files/pc-of'
import { nodeKind } from '../kinds/node-kinds'
import { planRun, type RunPlan } from '../run/plan-run'
import type { ModelKeys } from './model-keys'
import { IMAGE_COPY } from './texts'

/** Which graph is to run, and how. Names and ids are not checked yet. */
export interface RunWish {
  cwd: string
  name: unknown
  /** Nodes to make again. */
  force?: readonly string[]
  /** Another PC that is to run what it can. */
  on?: string
}

export interface PlannedRun extends RunPlan {
  cwd: string
  name: string
  /** The graph exactly as it will run. */
  graph: FlowGraph
  /** Hash of `graph`. */
  hash: string
  /** The version of the graph's file. */
  version: number
  force: readonly string[]
  /** Another PC that is to run what it can. */
  on?: string
  /** The providers that are paid with credits, fixed for the whole run. */
  credited: ReadonlySet<string>
}

/** Reads a graph from its file and calculates its price. */
export const planGraph = async (
  { cwd, name: rawName, force = [], on }: RunWish,
  { keys, models }: { keys: ModelKeys; models: readonly ModelAdapter[] },
): Promise<PlannedRun> => {
  const entry = readGraph(cwd, rawName)
  if (!entry) throw new Error(IMAGE_COPY.noGraph(String(rawName)))
  const { name, updatedAt: version, error = '' } = entry
  if (!entry.graph) throw new Error(IMAGE_COPY.badGraph(name, error))
  const graph = on === undefined ? entry.graph : placedOn(entry.graph, on)
  await keys.ready()
  const credited = new Set<string>(IMAGE_PROVIDERS.filter((provider) => keys.credited(provider)))
  const plan = await planRun({
    cwd,
    graph,
    force,
    models,
    hasKey: (provider) => keys.hasKey(provider),
    credit: (provider) => credited.has(provider),
  })
  const hash = createHash('sha256').update(JSON.stringify(graph)).digest('hex')
  return { ...plan, cwd, name, graph, hash, version, force, on, credited }
}

const placedOn = (graph: FlowGraph, pc: string): FlowGraph => {
  const where = `pc:${pc}`
  if (pcOf(where) === undefined) throw new Error(IMAGE_COPY.badPc)
  return {
    ...graph,
    nodes: graph.nodes.map((node) => (nodeKind(node.kind)?.portable ? { ...node, where } : node)),
  }
}
