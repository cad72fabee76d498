import type { NodeResult, RunContext } from '../../flow/run-context'
import type { MaskedArea } from '../../pixels/edits/masked-area'
import { fewerMade } from '../base/texts'
import { requestedCount } from '../makes'
import { shapeParams } from './edit-model'
import { modelOf } from './edit-model-node'

const MASK_BESIDE =
  'The second image is a mask for the first: change only the area that is white in the mask and keep the black area exactly as it is. Answer with the whole edited first image, same framing.'

/**
 * Edits a picture with a model, but takes only the masked part from the result. `ownParams` are the node's parameters
 * that are not sent to the model.
 */
export const maskedEdit = async (
  context: RunContext,
  area: MaskedArea,
  prompt: string,
  ownParams: readonly string[],
): Promise<NodeResult> => {
  const { node, pixels, signal } = context
  const { model, params } = modelOf(context, ownParams)
  const asHole = model.masks === true
  const { width, height, picture, mask } = await pixels.run('maskedToSend', { area, asHole }, signal)
  const shaped = shapeParams(model, params, node.params, width, height)
  const answer = await context.call(model, {
    prompt: asHole ? prompt : `${prompt}\n\n${MASK_BESIDE}`,
    images: asHole ? [picture] : [picture, mask],
    params: shaped,
    ...(asHole && { mask }),
  })
  // Not aborted with the run: the pictures are paid for, so a stopped run stores them, too.
  const merged = await pixels.run('mergeMasked', { area, answers: answer.images })
  const values = await context.keep(merged)
  const wanted = requestedCount(node)
  return {
    values,
    costUsd: answer.costUsd,
    ...(values.length < wanted && { partial: fewerMade(wanted, values.length) }),
  }
}
