/*
 * Lets a model repaint the masked part of a picture or paint a border around it. Both kinds check
 * the node, take the first picture from the port and describe the area to change, as a mask or as
 * an extent. `maskedEdit` does the rest. The same list of the node's own parameters goes to the
 * check, the estimate and the run, so the three have to stay in step.
 */
import type { FlowNode } from '@pelmoria/contract'
import type { NodeKinds } from '../../flow/node-kind'
import type { Extent } from '../../pixels/edits/extend'
import { ASPECT } from '../base/sizing'
import { imagesIn, promptOf } from '../inputs'
import { requestedCount } from '../makes'
import { needsPrompt, promptPort } from '../model-node'
import { always, first, intIn, never, numIn, str } from '../params'
import { MODEL_EDIT } from './edit-kind'
import { estimateShaped, modelFault } from './edit-model-node'
import { maskedEdit } from './masked-edit'
import { EDIT_COPY } from './texts'

/** Parameters of the node that are not sent to the model. */
const OWN = ['prompt', 'feather']
const SIDES = ['left', 'right', 'top', 'bottom'] as const
/**
 * The sides and `aspect` describe the area, so they are kept apart from the model's parameters as
 * well.
 */
const OUTPAINT_OWN = [...OWN, ...SIDES, 'aspect']

const CONTINUE =
  'Extend the picture outward naturally: the same scene, style, lighting and perspective. Add no text.'

const checkFeather = ({ params: { feather } }: FlowNode): string | null =>
  feather === undefined || intIn(feather, 0, 200) ? null : 'feather must be an integer 0–200'

/**
 * Accepts either an aspect or at least one side above zero. `{ left: 0.5 }` passes, while `{ left:
 * 0 }` is in range but is told to say how far to extend.
 */
const checkExtent = ({ params }: FlowNode): string | null => {
  const { aspect } = params
  // Missing sides are dropped first, as they would fail the range test. With none left, `every` is
  // true and the aspect decides.
  const sides = SIDES.map((side) => params[side]).filter((share) => share !== undefined)
  if (!sides.every((share) => numIn(share, 0, 2))) {
    return 'left, right, top, bottom are shares of the picture to add (0–2)'
  }
  if (aspect !== undefined) {
    if (!ASPECT.test(str(aspect))) return 'aspect must look like "16:9"'
    // A side of 0 counts as given here, so it cannot be combined with an aspect either.
    return sides.length > 0 ? 'give aspect or left/right/top/bottom, not both' : null
  }
  return sides.some((share) => numIn(share, 0.0001, 2))
    ? null
    : 'say how far to extend: aspect ("16:9") or left/right/top/bottom (shares, e.g. 0.25)'
}

/** The node kinds that repaint part of a picture with a model, or extend it beyond its edges. */
export const PAINT_KINDS: NodeKinds<'inpaint' | 'outpaint'> = {
  inpaint: {
    ...MODEL_EDIT,
    makes: requestedCount,
    inputs: {
      image: { type: 'image', multi: false, required: always },
      mask: { type: 'mask', multi: false, required: always },
      prompt: promptPort(needsPrompt),
    },
    check: (node, models) =>
      first(
        () => modelFault(node, models, OWN),
        () => checkFeather(node),
      ),
    // At least one picture is counted, even if none is known yet, and a model without masks gets
    // the mask as one more.
    estimate: (node, model, inputImages) =>
      estimateShaped(model, node, OWN, Math.max(1, inputImages) + (model.masks ? 0 : 1)),
    run: async (context) => {
      const [image] = imagesIn(context, 'image')
      const [mask] = imagesIn(context, 'mask')
      if (!image || !mask) throw new Error(EDIT_COPY.noPicture)
      // The cast relies on `checkFeather`, which lets through nothing but undefined or an integer.
      const feather = context.node.params.feather as number | undefined
      return maskedEdit(context, { image, mask, feather }, promptOf(context), OWN)
    },
  },
  outpaint: {
    ...MODEL_EDIT,
    portable: true,
    makes: requestedCount,
    inputs: {
      image: { type: 'image', multi: false, required: always },
      prompt: promptPort(never),
    },
    check: (node, models) =>
      first(
        () => modelFault(node, models, OUTPAINT_OWN),
        () => checkFeather(node),
        () => checkExtent(node),
      ),
    estimate: (node, model) => estimateShaped(model, node, OUTPAINT_OWN, model.masks ? 1 : 2),
    run: async (context) => {
      const [image] = imagesIn(context, 'image')
      if (!image) throw new Error(EDIT_COPY.noPicture)
      const { params } = context.node
      const { aspect, left, right, top, bottom, feather } = params as Extent & { feather?: number }
      const area = { image, extent: { aspect, left, right, top, bottom }, feather }
      // The prompt is optional here, so an empty one is replaced by the general instruction.
      return maskedEdit(context, area, promptOf(context) || CONTINUE, OUTPAINT_OWN)
    },
  },
}
