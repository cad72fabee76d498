/*
 * Lays the pictures of the layer ports over a base picture or, without one, over a plain canvas.
 * `check` looks only at the parameters, while `run` gathers the pictures of each port, settles how
 * many results they make and composes these one after another. The results are stored together
 * after the last one, so a failure halfway stores none.
 */
import {
  type Fields,
  type FlowNode,
  LAYER_PORTS,
  type LayerPlacement,
  type LayerPort,
} from '@pelmoria/contract'
import type { MediaBytes } from '../../flow/media-bytes'
import type { InputPort, NodeKinds } from '../../flow/node-kind'
import { imagesIn } from '../inputs'
import { first, intIn, never, numIn, only, optColor, rec } from '../params'
import { FREE_EDIT } from './edit-kind'
import { broadcast, pictureForResult } from './pairing'
import { EDIT_COPY } from './texts'

const SIDE_MAX = 8192

/**
 * True only if both sides are integers from 1 to 8192, so a width alone counts as no size.
 */
const hasSize = ({ params }: FlowNode): boolean =>
  [params.width, params.height].every((side) => intIn(side, 1, SIDE_MAX))

/** The first fault of a layer's placement, or null. */
const checkLayer = (value: unknown, port: LayerPort): string | null => {
  const layer = rec(value)
  if (!layer) return `${port} must be an object { x, y, scale, opacity }`
  const unknown = only(layer, ['x', 'y', 'scale', 'opacity'])()
  if (unknown) return `${port}: ${unknown}`
  // Returns a check instead of its result, so `first` can take them in order. A key that is left
  // out passes, while `y: 3` gives a fault that names the port, the key and the range.
  const within =
    (key: keyof LayerPlacement, min: number, max: number, range: string, meaning = '') =>
    () =>
      layer[key] === undefined || numIn(layer[key], min, max)
        ? null
        : `${port}.${key}${meaning} must be ${range}`
  return first(
    within('x', -1, 2, '−1–2', " (the layer's centre, a share of the canvas width)"),
    within('y', -1, 2, '−1–2', " (the layer's centre, a share of the canvas height)"),
    within('scale', 0.01, 4, '0.01–4', " (the layer's width as a share of the canvas width)"),
    within('opacity', 0, 1, '0–1'),
  )
}

const checkSize = (node: FlowNode): string | null =>
  (node.params.width === undefined && node.params.height === undefined) || hasSize(node)
    ? null
    : `width and height (1–${SIDE_MAX}) go together: a plain canvas of that size when there is no base`

/**
 * No layer has to be connected: a base or a canvas alone already makes a picture.
 */
const layerPort: InputPort = { type: 'image', multi: true, required: never }

/** The node kind that lays pictures over one another. */
export const COMPOSITE_KIND: NodeKinds<'composite'> = {
  composite: {
    ...FREE_EDIT,
    // At least one, because a plain canvas gives a result even when no picture arrives.
    makes: (_, arriving) => Math.max(1, arriving),
    inputs: {
      base: { type: 'image', multi: true, required: (node) => !hasSize(node) },
      ...Object.fromEntries(LAYER_PORTS.map((port) => [port, layerPort])),
    },
    check: (node) =>
      first(
        only(node.params, ['width', 'height', 'background', ...LAYER_PORTS]),
        () => checkSize(node),
        optColor(node.params, 'background'),
        ...LAYER_PORTS.map(
          (port) => () => (node.params[port] === undefined ? null : checkLayer(node.params[port], port)),
        ),
      ),
    run: async (context) => {
      const { node, pixels, signal } = context
      const { width, height, background }: Fields = node.params
      const bases = imagesIn(context, 'base')
      if (bases.length === 0 && !hasSize(node)) throw new Error(EDIT_COPY.noPicture)
      const layers = LAYER_PORTS.map((port) => ({
        images: imagesIn(context, port),
        placement: (node.params[port] ?? {}) as LayerPlacement,
      }))
      // Ports with no picture or one fit any count: 1 base, 3 pictures on layer1 and none
      // elsewhere make 3 results. Counts of 2 and 3 together give null.
      const count = broadcast([bases.length, ...layers.map(({ images }) => images.length)])
      if (count === null) throw new Error(EDIT_COPY.unlikeCounts)
      const made: MediaBytes[] = []
      // The count is 0 when no port has a picture, and the canvas must still be made once.
      for (let i = 0; i < Math.max(1, count); i++) {
        // The canvas is used only when `bases` is empty, and the check above has then made sure
        // that both sides are valid.
        const base = pictureForResult(bases, i) ?? { width: Number(width), height: Number(height) }
        // Ports without a picture drop out here, and the others keep the order of `LAYER_PORTS`,
        // which decides what lies on top.
        const drawn = layers.flatMap(({ images, placement }) => {
          const image = pictureForResult(images, i)
          return image ? [{ image, placement }] : []
        })
        made.push(await pixels.run('composeImage', { base, background, layers: drawn }, signal))
      }
      return { values: await context.keep(made), costUsd: 0 }
    },
  },
}
