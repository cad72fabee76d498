import { type Fields, type FlowEdge, type FlowGraph, type FlowNode, isRecord } from '@pelmoria/contract'
import type { ModelAdapter } from '../flow/model-adapter'
import type { InputPort, NodeKind } from '../flow/node-kind'
import { NODE_KINDS } from '../kinds/node-kinds'
import { KNOWN_MODELS } from '../models/model-list'
import { need, orFault } from './graph-fault'
import { topoOrder } from './topo-order'
import { validNode } from './validate-node'

/** Limit for a graph's file, and for the normalised graph as compact JSON. */
export const GRAPH_MAX_BYTES = 262_144
const MAX_NODES = 120
const MAX_EDGES = 400
const TITLE_MAX = 120
const NODE_ID = /^[\w-]{1,40}$/

/** Converts a graph from any source into its normal form, or returns its first fault. */
export const validateGraph = (
  raw: unknown,
  models: readonly ModelAdapter[] = KNOWN_MODELS,
): { graph: FlowGraph; error?: undefined } | { graph?: undefined; error: string } =>
  orFault(() => ({ graph: validGraph(raw, models) }))

const validGraph = (raw: unknown, models: readonly ModelAdapter[]): FlowGraph => {
  need(isRecord(raw), 'the graph must be an object { title?, nodes, edges }')
  const { title, nodes: rawNodes, edges: rawEdges = [] } = raw
  need(Array.isArray(rawNodes) && rawNodes.length > 0, 'nodes must be a non-empty array')
  need(rawNodes.length <= MAX_NODES, `at most ${MAX_NODES} nodes`)
  need(Array.isArray(rawEdges), 'edges must be an array')
  need(rawEdges.length <= MAX_EDGES, `at most ${MAX_EDGES} edges`)
  need(
    title === undefined || (typeof title === 'string' && title.length <= TITLE_MAX),
    `title must be a string (≤ ${TITLE_MAX})`,
  )

  const nodes = validNodes(rawNodes, models)
  const edges = validEdges(rawEdges, nodes)
  checkInputs(nodes, edges, models)
  need(topoOrder(nodes, edges), 'the graph has a cycle')

  const shownTitle = title?.trim()
  const graph = { ...(shownTitle && { title: shownTitle }), nodes, edges }
  need(byteLength(graph) <= GRAPH_MAX_BYTES, 'the graph is too big')
  return graph
}

/** The length of a value as JSON. Infinity if the value is nested too deeply for JSON. */
const byteLength = (value: unknown): number => {
  try {
    return Buffer.byteLength(JSON.stringify(value))
  } catch {
    return Number.POSITIVE_INFINITY
  }
}

const validNodes = (raws: readonly unknown[], models: readonly ModelAdapter[]): FlowNode[] => {
  const ids = new Set<string>()
  return raws.map((raw, i) => {
    need(isRecord(raw), `nodes[${i}] must be an object`)
    const { id } = raw
    need(typeof id === 'string' && NODE_ID.test(id), `nodes[${i}].id must match [A-Za-z0-9_-]{1,40}`)
    need(!ids.has(id), `node id "${id}" is used twice`)
    ids.add(id)
    return validNode(raw, id, models)
  })
}

const validEdges = (raws: readonly unknown[], nodes: readonly FlowNode[]): FlowEdge[] => {
  const kinds = new Map(nodes.map(({ id, kind }) => [id, NODE_KINDS[kind]]))
  const taken = new Set<string>()
  return raws.map((raw, i) => {
    need(isEdgeShaped(raw), `edges[${i}] must be { from, to, port, type }`)
    const { from, to, port } = raw
    const source = kinds.get(from)
    const target = kinds.get(to)
    need(source && target, `edges[${i}]: no node "${source ? to : from}"`)
    need(source.output, `edges[${i}]: a ${source.kind} node has no output`)
    const input = inputPort(target, port)
    const ports = Object.keys(target.inputs).join(', ') || 'none'
    need(input, `edges[${i}]: a ${target.kind} node has no input "${port}" (inputs: ${ports})`)
    need(
      (raw.type ?? source.output) === source.output && source.output === input.type,
      `edges[${i}]: ${from} gives ${source.output}, ${to}.${port} takes ${input.type}`,
    )
    need(input.multi || !taken.has(`${to}.${port}`), `${to}.${port} takes one input`)
    taken.add(`${to}.${port}`)
    return { from, to, port, type: input.type }
  })
}

const isEdgeShaped = (raw: unknown): raw is Fields & { from: string; to: string; port: string } =>
  isRecord(raw) && [raw.from, raw.to, raw.port].every((part) => typeof part === 'string')

const inputPort = ({ inputs }: NodeKind, port: string): InputPort | undefined =>
  Object.hasOwn(inputs, port) ? inputs[port] : undefined

/** Checks that required ports have an edge and that the models accept the number of pictures. */
const checkInputs = (
  nodes: readonly FlowNode[],
  edges: readonly FlowEdge[],
  models: readonly ModelAdapter[],
): void => {
  const entering = new Map<string, number>()
  for (const { to, port } of edges) entering.set(`${to}.${port}`, (entering.get(`${to}.${port}`) ?? 0) + 1)
  for (const node of nodes) {
    const { inputs, paid } = NODE_KINDS[node.kind]
    for (const [port, { type, required }] of Object.entries(inputs)) {
      const missing = required(node) && !entering.has(`${node.id}.${port}`)
      need(!missing, `node "${node.id}" needs an input on "${port}" (${type})`)
    }
    const pictures = entering.get(`${node.id}.image`) ?? 0
    const model = paid && pictures > 0 ? models.find(({ id }) => id === node.model) : undefined
    if (!model) continue
    need(model.edits, `node "${node.id}": ${model.id} cannot take input images`)
    const most = model.maxInputImages
    need(pictures <= most, `node "${node.id}": ${model.id} takes at most ${most} input images`)
  }
}
