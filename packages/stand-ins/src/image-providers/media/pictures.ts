import { createHash } from 'node:crypto'
import { convert } from './ffmpeg'
import { drawScene } from './scene'

interface PictureOrder {
  prompt: string
  width: number
  height: number
  /** The picture to edit. */
  source?: Buffer
  /** Keeps only an ellipse of the source, on a background of this kind. */
  ground?: 'transparent' | 'green'
}

const INSIDE = 'lt(hypot(X/W-0.5,Y/H-0.5),0.42)'
const CUTS = {
  transparent: `format=rgba,geq=r='r(X,Y)':g='g(X,Y)':b='b(X,Y)':a='255*${INSIDE}'`,
  green: `format=gbrp,geq=r='r(X,Y)*${INSIDE}':g='if(${INSIDE},g(X,Y),255)':b='b(X,Y)*${INSIDE}'`,
}

/** The ffmpeg filter that crops and tints the source, derived from the prompt. */
const framingFilter = (prompt: string): string => {
  const [nearer = 0, x = 0, y = 0, light = 0] = [...createHash('sha256').update(prompt).digest()].map(
    (byte) => byte / 255,
  )
  const part = 1 - 0.35 * nearer
  return `crop=iw*${part}:ih*${part}:(iw-ow)*${x}:(ih-oh)*${y},hue=h=${60 * light - 30}:b=${light - 0.5}`
}

/** Draws a scene, or changes the source. The prompt determines the result. */
export const makePicture = async ({
  prompt,
  width,
  height,
  source,
  ground,
}: PictureOrder): Promise<Buffer> => {
  const change = ground ? CUTS[ground] : framingFilter(prompt)
  const changed = source && (await convert(source, ['-vf', `${change},scale=${width}:${height}`], 'png'))
  return changed ?? drawScene(prompt, width, height)
}
