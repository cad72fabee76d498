import type { ContentOrigin } from '../desktop-platform'
import { matchingDisplay } from '../displays'
import type { Session } from './devtools'
import { readDisplays } from './screen-infos'

const MEASURES = `({
  frame: { x: screenX, y: screenY, width: outerWidth, height: outerHeight },
  innerWidth, innerHeight, devicePixelRatio,
})`

export async function readContentOrigin(page: Session): Promise<ContentOrigin> {
  const [{ result }, displays] = await Promise.all([
    page.send('Runtime.evaluate', { expression: MEASURES, returnByValue: true }),
    readDisplays(page),
  ])
  const { frame, innerWidth, innerHeight, devicePixelRatio } = result.value
  const zoom = devicePixelRatio / matchingDisplay(displays, frame).scale
  // The bottom border is as thick as those at the sides. The rest of the frame's height is above the page.
  const border = Math.max(0, (frame.width - innerWidth * zoom) / 2)
  return { x: frame.x + border, y: frame.y + frame.height - border - innerHeight * zoom, zoom }
}
