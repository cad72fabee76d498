// What the kinds that have a model change pictures share.
import type { FlowNode } from '@pelmoria/contract'
import type { ModelAdapter, ModelParams } from '../../flow/model-adapter'
import type { RunContext } from '../../flow/run-context'
import { checkParams } from '../../models/check-params'
import { editModel } from './edit-model'

/** The first fault in the choice of the model or in its parameters. The kind's `own` stand beside these. */
export const modelFault = (
  node: FlowNode,
  models: readonly ModelAdapter[],
  own: readonly string[],
): string | null => {
  const model = editModel(node, models)
  if (typeof model === 'string') return model
  const params = checkParams(model.params, node.params, own)
  return typeof params === 'string' ? params : null
}

/** The model of a running node with its complete parameters. */
export const modelOf = (
  { node, model }: RunContext,
  own: readonly string[],
): { model: ModelAdapter; params: ModelParams } => {
  const params = model ? checkParams(model.params, node.params, own) : 'model is required'
  if (!model || typeof params === 'string') throw new Error(params as string)
  return { model, params }
}

const UNKNOWN_PICTURE = { mediaType: 'image/png', data: new Uint8Array() }

/** The price of a request with so many pictures. The dearest size counts where the picture's shape will choose it. */
export const estimateShaped = (
  model: ModelAdapter,
  node: FlowNode,
  own: readonly string[],
  pictures: number,
  fixed: ModelParams = {},
): number => {
  const params = checkParams(model.params, node.params, own)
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
