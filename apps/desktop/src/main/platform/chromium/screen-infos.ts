import type { Display } from '../desktop-platform'
import type { Session } from './devtools'

/** Reads the displays from the browser. Older browsers answer only on the connection of a page. */
export async function readDisplays(page: Session): Promise<Display[]> {
  const { screenInfos } = await page.send('Emulation.getScreenInfos')
  return screenInfos.map((screen) => ({
    id: Number(screen.id),
    bounds: { x: screen.left, y: screen.top, width: screen.width, height: screen.height },
    workArea: {
      x: screen.availLeft,
      y: screen.availTop,
      width: screen.availWidth,
      height: screen.availHeight,
    },
    scale: screen.devicePixelRatio,
    primary: screen.isPrimary,
  }))
}
