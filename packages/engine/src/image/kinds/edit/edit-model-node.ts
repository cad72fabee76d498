// Shared by the kinds that edit pictures with a model.
import type { FlowNode } from '@pelmoria/contract'
import type { ModelAdapter, ModelParams } from '../../flow/model-adapter'
import type { RunContext } from '../../flow/run-context'
import { modelParams, needModelParams } from '../model-node'
import { editModel } from './edit-model'

/** The first fault in the node's model or its parameters, or null. */
export const modelFault = (
  node: FlowNode,
  models: readonly ModelAdapter[],
  ownParams: readonly string[],
): string | null => {
  const model = editModel(node, models)
  if (typeof model === 'string') return model
  const params = modelParams(node, model, ownParams)
  return typeof params === 'string' ? params : null
}

/** The model of a running node and its complete parameters. */
export const modelOf = (
  { node, model }: RunContext,
  ownParams: readonly string[],
): { model: ModelAdapter; params: ModelParams } => {
  if (!model) throw new Error('model is required')
  return { model, params: needModelParams(node, model, ownParams) }
}

const UNKNOWN_PICTURE = { mediaType: 'image/png', data: new Uint8Array() }

/**
 * The price of a request with this many pictures. If the node names no size, the picture's shape decides it, so the
 * most expensive size counts.
 */
export const estimateShaped = (
  model: ModelAdapter,
  node: FlowNode,
  ownParams: readonly string[],
  pictures: number,
  fixed: ModelParams = {},
): number => {
  const params = modelParams(node, model, ownParams)
  if (typeof params === 'string') return 0
  const price = (changed: ModelParams) =>
    model.estimate({
      prompt: '',
      images: Array(pictures).fill(UNKNOWN_PICTURE),
      params: { ...params, ...fixed, ...changed },
    })
  const { size } = model.params
  if (size?.type !== 'enum' || 'size' in node.params) return price({})
  return Math.max(...size.values.map((value) => price({ size: value })))
}
