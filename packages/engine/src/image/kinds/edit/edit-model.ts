import type { FlowNode, ParamSpec } from '@pelmoria/contract'
import type { ModelAdapter, ModelParams } from '../../flow/model-adapter'

/** The node's model, or why it cannot be used. */
export const editModel = (
  { model: id }: FlowNode,
  models: readonly ModelAdapter[],
): ModelAdapter | string => {
  const model = models.find((one) => one.id === id)
  if (!model)
    return 'model is required (an image-editing model from image_models, e.g. openai/gpt-image-2.5-flare)'
  return model.edits ? model : `${model.id} cannot edit images — pick one with edits (openai/*, google/*)`
}

/** The value with the closest aspect ratio. Null unless all values are ratios. */
const closestRatio = (spec: ParamSpec | undefined, form: RegExp, wanted: number): string | null => {
  if (spec?.type !== 'enum' || !spec.values.every((value) => form.test(value))) return null
  const distance = (value: string) => {
    const [width = 1, height = 1] = value.split(/\D/).map(Number)
    return Math.abs(Math.log(width / height / wanted))
  }
  return spec.values.reduce((best, value) => (distance(value) < distance(best) ? value : best))
}

/** Model parameters that give the result the shape of the input picture, unless the node itself (`raw`) sets them. */
export const shapeParams = (
  { params: specs }: Pick<ModelAdapter, 'params'>,
  params: ModelParams,
  raw: Readonly<Record<string, unknown>>,
  width: number,
  height: number,
): ModelParams => {
  const wanted = width / height
  const size = 'size' in raw ? null : closestRatio(specs.size, /^\d+x\d+$/, wanted)
  const aspect = 'aspect_ratio' in raw ? null : closestRatio(specs.aspect_ratio, /^\d+:\d+$/, wanted)
  return { ...params, ...(size && { size }), ...(aspect && { aspect_ratio: aspect }) }
}
