import path from 'node:path'
import type { FlowEdge, FlowGraph } from '@pelmoria/contract'
import type { MediaFile } from '../flow/media-bytes'
import type { ModelAdapter } from '../flow/model-adapter'
import { validateGraph } from '../graph-files/validate-graph'
import { nodeKind } from '../kinds/node-kinds'
import { kindOf } from '../media/media-types'
import { WORKER_COPY } from './texts'
import type { PcJobRequest, WireText } from './wire-records'

/** The id of the requested node. */
export const NODE = 'node'

const INPUT_KINDS = { image: 'input', video: 'video_input', audio: 'audio_input' } as const

/** A graph with the requested node and its inputs, for this PC. `dir` is the folder of the run. */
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
    // Each value gets an edge. A port for a single edge uses the first value.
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
    { ...node, id: NODE, where }, // it must not be sent on to another PC
  ]
  const { graph, error } = validateGraph({ nodes, edges }, models)
  if (!graph) throw new Error(WORKER_COPY.badNode(error))
  return graph
}
