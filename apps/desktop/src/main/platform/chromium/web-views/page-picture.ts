import type { CaptureOptions } from '../../web-views'
import type { Session } from '../devtools'

/**
 * Time limit for a picture: for a page that is not drawn, the call never returns. On a busy PC it takes a second or
 * more.
 */
const PICTURE_MS = 5000

export async function takePicture(session: Session, options: CaptureOptions): Promise<Buffer | null> {
  try {
    const clip = options.clip || options.longestSide ? await clipOf(session, options) : undefined
    const { data } = await session.send('Page.captureScreenshot', { format: 'png', clip }, PICTURE_MS)
    return data ? Buffer.from(data, 'base64') : null
  } catch {
    return null // the page is not drawn, or is between two documents
  }
}

/**
 * The area to capture as the browser expects it: from the document's corner, in pixels that include the page's zoom.
 */
async function clipOf(session: Session, { clip, longestSide = Number.POSITIVE_INFINITY }: CaptureOptions) {
  const [{ cssVisualViewport: view }, { result }] = await Promise.all([
    session.send('Page.getLayoutMetrics', undefined, PICTURE_MS),
    session.send('Runtime.evaluate', { expression: 'devicePixelRatio' }, PICTURE_MS),
  ])
  const { x, y, width, height } = clip ?? { x: 0, y: 0, width: view.clientWidth, height: view.clientHeight }
  const { zoom = 1 } = view
  return {
    x: (x + view.pageX) * zoom,
    y: (y + view.pageY) * zoom,
    width: width * zoom,
    height: height * zoom,
    scale: Math.min(1, longestSide / (Math.max(width, height) * (Number(result.value) || 1))),
  }
}
