import path from 'node:path'
import type { FlowEdge, FlowGraph } from '@pelmoria/contract'
import type { MediaFile } from '../flow/media-bytes'
import type { ModelAdapter } from '../flow/model-adapter'
import { validateGraph } from '../graph-files/validate-graph'
import { nodeKind } from '../kinds/node-kinds'
import { kindOf } from '../media/media-types'
import { WORKER_COPY } from './texts'
import type { PcJobRequest, WireText } from './wire-records'

/** The node that does the work. */
export const NODE = 'node'

const INPUT_KINDS = { image: 'input', video: 'video_input', audio: 'audio_input' } as const

/** A graph of the request's inputs and its node, which runs on this PC. `dir` is the folder that the run works in. */
export const oneNodeGraph = (
  { node, inputs }: PcJobRequest<WireText | MediaFile>,
  { dir, models }: { dir: string; models: readonly ModelAdapter[] },
): FlowGraph => {
  const kind = nodeKind(node.kind)
  if (!kind?.portable) {
    throw new Error(WORKER_COPY.badNode(`a ${node.kind} node cannot run on another PC`))
  }
  const inputNode = (id: string, value: WireText | MediaFile) =>
    'text' in value
      ? { id, kind: 'prompt', params: { text: value.text }, where: 'local' }
      : {
          ...{ id, kind: INPUT_KINDS[kindOf(value.mediaType)], where: 'local' },
          params: { path: path.relative(dir, value.path) },
        }

  const values = Object.entries(inputs).flatMap(([port, list]) => {
    // Each value gets an edge. Of several on a port for one edge, a node uses the first.
    const isForOne = kind.inputs[port]?.multi === false
    return (isForOne ? list.slice(0, 1) : list).map((value) => ({ port, value }))
  })
  const edges = values.map(
    ({ port, value }, i): FlowEdge => ({
      ...{ from: `in${i}`, to: NODE, port },
      type: 'text' in value ? 'text' : kindOf(value.mediaType),
    }),
  )
  const where = models.find(({ id }) => id === node.model)?.where ?? kind.where
  const nodes = [
    ...values.map(({ value }, i) => inputNode(`in${i}`, value)),
    { ...node, id: NODE, where }, // never yet another PC
  ]
  const { graph, error } = validateGraph({ nodes, edges }, models)
  if (!graph) throw new Error(WORKER_COPY.badNode(error))
  return graph
}
