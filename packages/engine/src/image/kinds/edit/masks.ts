/*
 * Builds masks from pictures and cuts pictures out with them, without calling a model. Each kind
 * first checks its parameters, then hands the pixel work to `pixels.run`. The mask kind passes its
 * parameters on as they are, so `checkMask` is what holds them to known names and ranges. The
 * cutout kind pairs the pictures of its two ports itself and stores the results together at the
 * end.
 */
import type { FlowNode } from '@pelmoria/contract'
import type { MediaBytes } from '../../flow/media-bytes'
import type { NodeKinds } from '../../flow/node-kind'
import { parseColor } from '../../pixels/color'
import { MASK_SOURCES, type MaskParams } from '../../pixels/edits/make-mask'
import { imagesIn } from '../inputs'
import { always, first, only, optBool, optColor, optEnum, optInt } from '../params'
import { checkShape } from './check-shape'
import { editAll, FREE_EDIT, picturesPort } from './edit-kind'
import { broadcast, pictureForResult } from './pairing'
import { maskCountError } from './texts'

const SHAPES_MAX = 300

const checkShapes = (shapes: unknown): string | null => {
  if (shapes === undefined) return null
  // The length is tested before the shapes are spread below, so `first` gets at most 300
  // arguments.
  if (!Array.isArray(shapes) || shapes.length > SHAPES_MAX) {
    return `shapes must be an array of at most ${SHAPES_MAX}`
  }
  return first(...shapes.map((shape, i) => () => checkShape(shape, i)))
}

/**
 * With source "color" a valid color is required; with another source it may be missing, but is
 * still checked if given.
 */
const checkMask = ({ params }: FlowNode): string | null =>
  first(
    only(params, ['source', 'shapes', 'color', 'tolerance', 'invert', 'feather', 'grow']),
    optEnum(params, 'source', MASK_SOURCES),
    () => checkShapes(params.shapes),
    () =>
      params.source === 'color' && !parseColor(params.color)
        ? 'source "color" needs color ("#00ff00")'
        : null,
    optColor(params, 'color'),
    optInt(params, 'tolerance', 0, 255),
    optBool(params, 'invert'),
    optInt(params, 'feather', 0, 200),
    optInt(params, 'grow', -100, 100),
  )

/** The node kinds that select parts of pictures. */
export const MASK_KINDS: NodeKinds<'mask' | 'cutout'> = {
  mask: {
    ...FREE_EDIT,
    output: 'mask',
    check: checkMask,
    run: editAll((images, { node, pixels, signal }) =>
      pixels.run('maskImages', { images, mask: node.params as MaskParams }, signal),
    ),
  },
  cutout: {
    ...FREE_EDIT,
    inputs: {
      image: picturesPort,
      mask: { type: 'mask', multi: true, required: always },
    },
    check: ({ params }) => first(only(params, ['invert']), optBool(params, 'invert')),
    run: async (context) => {
      const { node, pixels, signal } = context
      const images = imagesIn(context, 'image')
      const masks = imagesIn(context, 'mask')
      // Three images and one mask give 3, and two images and three masks give null. Two images and
      // no mask give 2, so the missing mask is caught inside the loop.
      const count = broadcast([images.length, masks.length])
      if (count === null) throw new Error(maskCountError(images.length, masks.length))
      const invert = node.params.invert === true
      const cut: MediaBytes[] = []
      for (let i = 0; i < count; i++) {
        const [image, mask] = [pictureForResult(images, i), pictureForResult(masks, i)]
        if (!image || !mask) throw new Error(maskCountError(images.length, masks.length))
        // The pictures are cut one after another. If one fails, the run throws before `keep`, so
        // none of them is stored.
        cut.push(await pixels.run('cutOutImage', { image, mask, invert }, signal))
      }
      return { values: await context.keep(cut), costUsd: 0 }
    },
  },
}
