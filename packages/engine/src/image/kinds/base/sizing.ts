/*
 * Defines the two nodes that change the size of pictures, by scaling or by cutting. `check` judges
 * the raw parameters alone, without the pictures. `run` hands the same parameters to a pixel job
 * with a cast in place of a conversion, so their form is tested in `check` and not again here.
 */
import type { Fields } from '@pelmoria/contract'
import type { NodeKinds } from '../../flow/node-kind'
import type { CropArea, NewSize } from '../../pixels/change-size'
import { editAll, FREE_EDIT } from '../edit/edit-kind'
import { first, intIn, only, optInt, str } from '../params'

const SIDE_MAX = 8192
const EDGE_MAX = 16_384
/** An aspect ratio such as "16:9". */
export const ASPECT = /^(?!0+:)\d{1,3}:(?!0+$)\d{1,3}$/
const MODES = ['fit', 'fill', 'stretch']

/**
 * Tests the ranges one by one; whether the area fits into the picture is not known here.
 */
const isRectangle = ({ x, y, width, height }: Fields): boolean =>
  [x, y].every((offset) => intIn(offset, 0, EDGE_MAX)) &&
  [width, height].every((side) => intIn(side, 1, EDGE_MAX))

const COMMON = { ...FREE_EDIT, portable: true } as const

export const SIZING_KINDS: NodeKinds<'resize' | 'crop'> = {
  resize: {
    ...COMMON,
    // The first test of the sides needs one valid side, and the next two look at each given side.
    // `{ width: null, height: 100 }` passes the first and fails on the width.
    check: ({ params }) =>
      first(
        only(params, ['width', 'height', 'mode']),
        () =>
          [params.width, params.height].some((side) => intIn(side, 1, SIDE_MAX))
            ? null
            : `width and/or height (1–${SIDE_MAX}) is required`,
        optInt(params, 'width', 1, SIDE_MAX),
        optInt(params, 'height', 1, SIDE_MAX),
        () =>
          params.mode === undefined || MODES.includes(str(params.mode))
            ? null
            : 'mode must be fit, fill or stretch',
      ),
    run: editAll((images, { node, pixels, signal }) =>
      pixels.run('resizeImages', { images, size: node.params as NewSize }, signal),
    ),
  },
  crop: {
    ...COMMON,
    check: ({ params }) =>
      first(only(params, ['aspect', 'x', 'y', 'width', 'height']), () => {
        // A given `aspect` decides alone, so a null `aspect` fails even beside a valid rectangle.
        if (params.aspect !== undefined) {
          return ASPECT.test(str(params.aspect)) ? null : 'aspect must look like "16:9"'
        }
        return isRectangle(params) ? null : 'give aspect ("1:1") or x, y, width, height in pixels'
      }),
    run: editAll((images, { node, pixels, signal }) =>
      pixels.run('cropImages', { images, area: node.params as unknown as CropArea }, signal),
    ),
  },
}
