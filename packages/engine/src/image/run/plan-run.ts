import type { FlowGraph, FlowNode } from '@pelmoria/contract'
import { keyOf } from '../cache/cache-key'
import { cachedIn } from '../cache/read-manifest'
import type { FlowValue, NodeInputs } from '../flow/flow-value'
import type { ModelAdapter } from '../flow/model-adapter'
import type { NodeKind } from '../flow/node-kind'
import { roundUsd } from '../flow/usd'
import { pcOf } from '../graph-files/pc-of'
import { topoOrder } from '../graph-files/topo-order'
import { clipId } from '../jobs/clip-job'
import { byokOnly, needsKey, withMarginUsd } from '../keys/payment'
import { nodeKind } from '../kinds/node-kinds'
import type { PricedStep } from '../spend/image-spend'
import { inputsOf } from './inputs-of'

export interface PlanOptions {
  /** The conversation's folder. */
  cwd: string
  /** Validated. */
  graph: FlowGraph
  /** Ids of nodes that run even if their result is stored. */
  force?: readonly string[]
  models: readonly ModelAdapter[]
  /** Whether the person has a key of the provider. */
  hasKey(provider: string): boolean
  /** Whether credits pay for the provider's pictures. */
  credit?(provider: string): boolean
}

/** The price of a run, and what is missing for it. */
export interface RunPlan {
  usd: number
  /** Nodes that would call a model, in the order of execution. */
  paidNodes: string[]
  /** The highest price of each paid node, without the margin that is added when credits pay. */
  prices: ReadonlyMap<string, number>
  /** The paid nodes whose price is not 0, for the ledger. */
  steps: readonly PricedStep[]
  /** For nodes that need the same clip as an earlier one: that node, which pays for both. */
  clipPayers: ReadonlyMap<string, string>
  /** Providers without a key. */
  missingKeys: string[]
  /** The part of the price that credits pay. */
  creditUsd?: number
  /** Nodes that would run a script of the graph. */
  code?: { node: string; script: string }[]
}

/** Calculates a run's price without calling a model. Stored results are free. */
export const planRun = async (options: PlanOptions): Promise<RunPlan> => {
  const { graph } = options
  const nodes = new Map(graph.nodes.map((node) => [node.id, node]))
  const known = new Map<string, FlowValue[]>()
  /** The number of values that each node gives, estimated for nodes that have yet to run. */
  const counts = new Map<string, number>()
  const prices: Price[] = []
  const code: { node: string; script: string }[] = []
  for (const id of topoOrder(graph.nodes, graph.edges) ?? []) {
    const node = nodes.get(id)
    const kind = node && nodeKind(node.kind)
    if (!kind) continue
    const edges = graph.edges.filter(({ to }) => to === id)
    const inputs = edges.every(({ from }) => known.has(from)) ? inputsOf(graph, id, known) : undefined
    const values = await valuesOf(kind, node, inputs, options)
    if (values) {
      known.set(id, values)
      counts.set(id, values.length)
      continue
    }
    const script = kind.runsCode?.(node)
    if (script !== undefined) code.push({ node: id, script })
    const arriving = new Map<string, number>()
    for (const { from, port } of edges) {
      arriving.set(port, (arriving.get(port) ?? 0) + (counts.get(from) ?? 0))
    }
    counts.set(id, kind.makes?.(node, Math.max(0, ...arriving.values())) ?? 1)
    const price = await priceOf(kind, node, arriving.get('image') ?? 0, inputs, options)
    if (price) prices.push(price)
  }
  const clipPayers = new Map<string, string>()
  for (const { node, clip } of prices) {
    const payer = prices.find((price) => clip !== undefined && price.clip === clip)?.node ?? node
    if (payer !== node && !options.force?.includes(node)) clipPayers.set(node, payer)
  }
  const orders = prices.filter(({ node }) => !clipPayers.has(node))
  const sum = (paid: readonly Price[]) => roundUsd(paid.reduce((total, price) => total + dueFor(price), 0))
  const creditUsd = sum(orders.filter(({ credited }) => credited))
  return {
    usd: sum(orders),
    paidNodes: orders.map(({ node }) => node),
    prices: new Map(prices.map(({ node, usd }) => [node, usd])),
    steps: orders
      .map((price) => ({ nodeId: price.node, usd: dueFor(price), clip: price.clip }))
      .filter(({ usd }) => usd > 0),
    clipPayers,
    missingKeys: [...new Set(prices.flatMap(({ missingKey }) => missingKey ?? []))],
    ...(creditUsd > 0 && { creditUsd }),
    ...(code.length > 0 && { code }),
  }
}

interface Price {
  node: string
  usd: number
  /** Whether credits pay for it. The margin is then added to `usd`. */
  credited: boolean
  /** The provider, if its key is missing. */
  missingKey?: string
  /** The id of the clip that the node would order, if its inputs are known. */
  clip?: string
}

const dueFor = ({ usd, credited }: Price): number => (credited ? withMarginUsd(usd) : usd)

/** The price of a node that would run. Undefined if it calls no model. */
const priceOf = async (
  kind: NodeKind,
  node: FlowNode,
  images: number,
  inputs: NodeInputs | undefined,
  { cwd, models, hasKey, credit }: PlanOptions,
): Promise<Price | undefined> => {
  const model = kind.paid ? models.find(({ id }) => id === node.model) : undefined
  if (!model) return undefined
  const { provider } = model
  const usd = (await kind.estimate?.(node, model, images, inputs)) ?? 0
  // Another PC pays with its own keys and asks its own person.
  const otherPc = pcOf(node.where)
  const paysHere = otherPc === undefined && needsKey(model)
  const credited = paysHere && !byokOnly(model) && credit?.(provider) === true
  return {
    node: node.id,
    usd,
    credited,
    ...(paysHere && !credited && !hasKey(provider) && { missingKey: provider }),
    ...(kind.modelOutput && inputs && { clip: await clipOf(cwd, node, inputs) }),
  }
}

const clipOf = async (cwd: string, node: FlowNode, inputs: NodeInputs): Promise<string | undefined> => {
  const key = await keyOf(node, inputs, cwd).catch(() => undefined) // the run itself reports the reason
  return key && clipId(pcOf(node.where) ?? cwd, key)
}

/** A node's values if they are known without running it. */
const valuesOf = async (
  kind: NodeKind,
  node: FlowNode,
  inputs: NodeInputs | undefined,
  { cwd, force }: PlanOptions,
): Promise<FlowValue[] | undefined> => {
  if (kind.known) return kind.known(node, cwd, inputs).catch(() => undefined) // the run itself reports the reason
  if (!kind.cached || !inputs || force?.includes(node.id)) return undefined
  return (await cachedIn(cwd, node, inputs)) ?? undefined
}
