/*
 * Checks the parameters of two free picture edits and leaves the pixel work to jobs. `editAll`
 * hands all input pictures to one job and stores what comes back.
 */
import type { NodeKinds } from '../../flow/node-kind'
import type { Upscale } from '../../pixels/tone-jobs'
import { first, only, optInt, optNum } from '../params'
import { editAll, FREE_EDIT } from './edit-kind'

/** The node kinds that change the tone of pictures or enlarge them, on this PC. */
export const ADJUST_KINDS: NodeKinds<'adjust' | 'upscale'> = {
  adjust: {
    ...FREE_EDIT,
    // Parameters that are left out pass, so an empty object has no fault.
    check: ({ params }) =>
      first(
        only(params, ['brightness', 'contrast', 'saturation', 'gamma']),
        optNum(params, 'brightness', -1, 1),
        optNum(params, 'contrast', -1, 1),
        optNum(params, 'saturation', -1, 1),
        optNum(params, 'gamma', 0.2, 5),
      ),
    run: editAll((images, { node, pixels, signal }) =>
      pixels.run('adjustImages', { images, tone: node.params }, signal),
    ),
  },
  upscale: {
    ...FREE_EDIT,
    // The ranges come before the conflict between `factor` and `width`, so the conflict is
    // reported only when both values are valid by themselves. Leaving out both is allowed.
    check: ({ params }) => {
      const { factor, width } = params
      return first(
        only(params, ['factor', 'width', 'sharpen']),
        optNum(params, 'factor', 1, 4),
        optInt(params, 'width', 1, 8192),
        () => (factor === undefined || width === undefined ? null : 'give factor or width, not both'),
        optNum(params, 'sharpen', 0, 1),
      )
    },
    run: editAll((images, { node, pixels, signal }) =>
      pixels.run('upscaleImages', { images, size: node.params as Upscale }, signal),
    ),
  },
}
