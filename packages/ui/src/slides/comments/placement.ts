import { clamp, type ElementBox, type FrameComment, type FrameRegion, type PageBox } from '@pelmoria/contract'
import { rounded } from '../props/edit-builders'

export const POP_W = 280
const POP_H = 170
const POP_GAP = 16
const POP_MARGIN = 4
const PIN_RADIUS = 12
const LEAST_SHARE = 0.0001

type Size = { w: number; h: number }

/** A comment's place on the layer: the point of its pin, and the box that it is about. */
interface CommentPlace {
  x: number
  y: number
  box: PageBox
}

/** Converts a dragged rectangle to fractions of the slide. The result is inside the slide and never empty. */
export const regionShare = ({ x, y, w, h }: PageBox, width: number, height: number): FrameRegion => {
  const span = (start: number, length: number, whole: number) => {
    const from = rounded(clamp(start / whole, 0, 1 - LEAST_SHARE), 4)
    return [from, rounded(clamp(length / whole, LEAST_SHARE, 1 - from), 4)] as const
  }
  const [across, down] = [span(x, w, width), span(y, h, height)]
  return [across[0], down[0], across[1], down[1]]
}

/** Undefined if the comment's element is gone or not measured yet. */
export const placeOf = (
  { region, at }: Pick<FrameComment, 'region' | 'at'>,
  boxes: readonly ElementBox[],
  layer: Size,
  scale: number,
): CommentPlace | undefined => {
  if (region) {
    const [x, y] = [region[0] * layer.w, region[1] * layer.h]
    return { x, y, box: { x, y, w: region[2] * layer.w, h: region[3] * layer.h } }
  }
  const element = boxes.find((box) => box.at === at)
  if (!element) return undefined
  const box = { x: element.x * scale, y: element.y * scale, w: element.w * scale, h: element.h * scale }
  return { x: box.x + box.w, y: box.y, box }
}

export const pinAt = ({ x, y }: CommentPlace, layer: Size) => ({
  left: clamp(x, PIN_RADIUS, layer.w - PIN_RADIUS),
  top: clamp(y, PIN_RADIUS, layer.h - PIN_RADIUS),
})

const NO_PLACE: CommentPlace = { x: PIN_RADIUS, y: 0, box: { x: PIN_RADIUS, y: 0, w: 0, h: 0 } }

/** The position of the comment's pop-up: below its target, else above it, else at the top of the layer. */
export const popAt = (place: CommentPlace | undefined, layer: Size) => {
  const { x, box } = place ?? NO_PLACE
  const left = Math.max(POP_MARGIN, Math.min(x - POP_W + PIN_RADIUS, layer.w - POP_W - POP_MARGIN))
  const below = box.y + box.h + POP_GAP
  if (layer.h - below >= POP_H) return { left, top: below }
  const above = box.y - POP_GAP
  return above >= POP_H ? { left, bottom: layer.h - above } : { left, top: POP_MARGIN }
}
