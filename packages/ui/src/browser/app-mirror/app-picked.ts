import type {
  MirrorElement,
  MirrorElements,
  MirrorRect,
  MirrorWindow,
  PickedElement,
} from '@pelmoria/contract'
import { APP_URL } from '../../picked'
import { placeIn } from './picture-geometry'

const LONGEST_SIDE = 2000

/** Gives an element of another application's window the same form as one picked on a web page. */
export const appPicked = (
  { app, title }: MirrorWindow,
  answer: MirrorElements,
  { role, name, path, bounds }: MirrorElement,
  image: PickedElement['image'],
): PickedElement => {
  const { x, y, width, height } = placeIn(answer.window, bounds)
  const selector = `${path} @ x=${x} y=${y} w=${width} h=${height}`
  return { url: APP_URL + app, title, tag: role, selector, text: name, html: '', image }
}

/** Crops an element out of the current video frame. */
export const cropFrame = (
  video: HTMLVideoElement,
  window: MirrorRect,
  bounds: MirrorRect,
): PickedElement['image'] => {
  if (!video.videoWidth || !video.videoHeight) return null
  const [sx, sy] = [video.videoWidth / window.width, video.videoHeight / window.height]
  const place = placeIn(window, bounds)
  const pixels = (length: number) => Math.max(1, Math.round(length))
  const [width, height] = [pixels(place.width * sx), pixels(place.height * sy)]
  const scale = Math.min(1, LONGEST_SIDE / Math.max(width, height))
  try {
    const canvas = document.createElement('canvas')
    canvas.width = pixels(width * scale)
    canvas.height = pixels(height * scale)
    const context = canvas.getContext('2d')
    context?.drawImage(video, place.x * sx, place.y * sy, width, height, 0, 0, canvas.width, canvas.height)
    const data = context && canvas.toDataURL('image/png').split(',')[1]
    return data ? { mediaType: 'image/png', data } : null
  } catch {
    return null // the element is useful without its picture, too
  }
}
