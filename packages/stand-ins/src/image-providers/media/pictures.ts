import { convert } from './ffmpeg'
import { drawScene } from './scene'

interface PictureOrder {
  prompt: string
  width: number
  height: number
  /** The picture to change. */
  source?: Buffer
  /** Only what is inside this ellipse of the source stays, on such a ground. */
  ground?: 'transparent' | 'green'
}

const INSIDE = 'lt(hypot(X/W-0.5,Y/H-0.5),0.42)'
const CUTS = {
  transparent: `format=rgba,geq=r='r(X,Y)':g='g(X,Y)':b='b(X,Y)':a='255*${INSIDE}'`,
  green: `format=gbrp,geq=r='r(X,Y)*${INSIDE}':g='if(${INSIDE},g(X,Y),255)':b='b(X,Y)*${INSIDE}'`,
}

/** A drawn scene, or the source in other colours. Both follow from the prompt. */
export const makePicture = async ({
  prompt,
  width,
  height,
  source,
  ground,
}: PictureOrder): Promise<Buffer> => {
  const change = ground ? CUTS[ground] : `hue=h=${60 + 8 * (prompt.length % 30)}`
  const changed = source && (await convert(source, ['-vf', `scale=${width}:${height},${change}`], 'png'))
  return changed ?? drawScene(prompt, width, height)
}
