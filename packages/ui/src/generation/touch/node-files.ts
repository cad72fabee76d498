import { type FlowGraph, type FlowNode, type FlowRun, LAYER_PORTS, type LayerPort } from '@pelmoria/contract'

/** The graph on screen, with the run whose results it shows. */
export interface GraphInRun {
  name: string
  graph: FlowGraph
  run?: FlowRun
}

/** The file at an input port of a node: the file of an input node, else the result of the run. */
const upstreamFile = ({ name, graph, run }: GraphInRun, nodeId: string, port: string): string | undefined => {
  const edge = graph.edges.find((one) => one.to === nodeId && one.port === port)
  if (!edge) return undefined
  const source = graph.nodes.find(({ id }) => id === edge.from)
  if (source?.kind === 'input') return `input/${name}/${source.id}`
  return run?.nodes[edge.from]?.files?.[0]
}

/** The picture on which the person edits the node. */
export const backdropFile = (shown: GraphInRun, { id, kind }: FlowNode): string | undefined =>
  upstreamFile(shown, id, kind === 'composite' ? 'base' : 'image')

/** The layer ports that have a picture or will get one, from the bottom up. */
export const layerPortsOf = ({ edges }: FlowGraph, { id }: FlowNode): LayerPort[] =>
  LAYER_PORTS.filter((port) => edges.some((edge) => edge.to === id && edge.port === port))

export const layerFiles = (
  shown: GraphInRun,
  node: FlowNode,
): { port: LayerPort; file: string | undefined }[] =>
  layerPortsOf(shown.graph, node).map((port) => ({ port, file: upstreamFile(shown, node.id, port) }))
