import type { MirrorElement, MirrorRect } from '@pelmoria/contract'

interface Size {
  width: number
  height: number
}

interface Box extends Size {
  left: number
  top: number
}

/** The position of a picture that is fitted into a box and centred. */
export const pictureIn = (box: Box, size: Size): Box | null => {
  if (!box.width || !box.height || !size.width || !size.height) return null
  const scale = Math.min(box.width / size.width, box.height / size.height)
  const [width, height] = [size.width * scale, size.height * scale]
  return { left: box.left + (box.width - width) / 2, top: box.top + (box.height - height) / 2, width, height }
}

/** Converts a point of the page to fractions of the picture; null outside the picture. */
export const pointOn = (box: Box, size: Size, x: number, y: number) => {
  const picture = pictureIn(box, size)
  if (!picture) return null
  const [fx, fy] = [(x - picture.left) / picture.width, (y - picture.top) / picture.height]
  return fx >= 0 && fx <= 1 && fy >= 0 && fy <= 1 ? { fx, fy } : null
}

const area = ({ bounds }: MirrorElement) => bounds.width * bounds.height

/** The smallest element at a point of the screen. Of equally large ones the last, which is nested deepest. */
export const elementAt = (elements: MirrorElement[], x: number, y: number): MirrorElement | null =>
  elements
    .filter(({ bounds: b }) => x >= b.x && x < b.x + b.width && y >= b.y && y < b.y + b.height)
    .reduce<MirrorElement | null>((best, one) => (best && area(best) < area(one) ? best : one), null)

/** Converts screen coordinates to coordinates within the window. */
export const placeIn = (window: MirrorRect, bounds: MirrorRect): MirrorRect => ({
  x: Math.round(bounds.x - window.x),
  y: Math.round(bounds.y - window.y),
  width: Math.round(bounds.width),
  height: Math.round(bounds.height),
})

/** Converts screen coordinates to the place in the displayed picture of the window. */
export const outlineOn = (picture: Box, window: MirrorRect, bounds: MirrorRect): Box => ({
  left: picture.left + ((bounds.x - window.x) / window.width) * picture.width,
  top: picture.top + ((bounds.y - window.y) / window.height) * picture.height,
  width: (bounds.width / window.width) * picture.width,
  height: (bounds.height / window.height) * picture.height,
})
