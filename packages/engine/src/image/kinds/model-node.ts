// What the kinds that call a model have in common.
import type { FlowNode, NodeKindName } from '@pelmoria/contract'
import type { ModelAdapter, ModelParams } from '../flow/model-adapter'
import type { InputPort } from '../flow/node-kind'
import { checkParams } from '../models/check-params'
import { first, str } from './params'

export const needsPrompt = ({ params }: FlowNode): boolean => str(params.prompt).trim() === ''

export const promptPort = (required: InputPort['required']): InputPort => ({
  type: 'text',
  multi: true,
  required,
})

/**
 * The node's complete parameters for its model, or what is wrong with them. The parameters in `ownParams` are for the
 * node itself and are skipped.
 */
export const modelParams = (
  { params }: FlowNode,
  model: ModelAdapter,
  ownParams: readonly string[] = ['prompt'],
): ModelParams | string => checkParams(model.params, params, ownParams)

/** `modelParams` for a running node; throws on a fault. */
export const needModelParams = (
  node: FlowNode,
  model: ModelAdapter,
  ownParams?: readonly string[],
): ModelParams => {
  const params = modelParams(node, model, ownParams)
  if (typeof params === 'string') throw new Error(params)
  return params
}

interface ModelUse<Mode extends string> {
  mode: Mode
  /** The kind of node for each mode. */
  kinds: Readonly<Record<Mode, NodeKindName>>
  /** The modes that a model supports. Undefined for models that make something else. */
  modesOf(model: ModelAdapter): readonly Mode[] | undefined
  modelMissing: string
  promptMax: number
  promptTooLong: string
}

/** What is wrong with a node whose model must support `mode`, or null. */
export const modeFault = <Mode extends string>(
  node: FlowNode,
  models: readonly ModelAdapter[],
  { mode, kinds, modesOf, modelMissing, promptMax, promptTooLong }: ModelUse<Mode>,
): string | null => {
  const model = models.find(({ id }) => id === node.model)
  const modes = model && modesOf(model)
  if (!modes) return modelMissing
  return first(
    () =>
      modes.includes(mode)
        ? null
        : `${model.id} cannot do ${kinds[mode]} (it does: ${modes.map((one) => kinds[one]).join(', ')})`,
    () => (str(node.params.prompt).length > promptMax ? promptTooLong : null),
    () => {
      const params = modelParams(node, model)
      return typeof params === 'string' ? params : null
    },
  )
}
