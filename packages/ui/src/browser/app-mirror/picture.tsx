import type { MirrorElement, MirrorElements, MirrorGesture, MirrorInput } from '@pelmoria/contract'
import { type MouseEvent, useEffect, useRef, useState, type WheelEvent } from 'react'
import { classes } from '../../kit'
import type { PaneState } from './pane-state'
import { elementAt, outlineOn, pictureIn, pointOn } from './picture-geometry'

const WHEEL_PAUSE_MS = 800
const WHEEL_LINES = 3
const LABEL_CHARS = 30
/** The space that the outline's label needs above it. */
const LABEL_HEIGHT = 24

type OnVideo = MouseEvent<HTMLVideoElement>

const frameSize = (video: HTMLVideoElement) => ({ width: video.videoWidth, height: video.videoHeight })

const pointOf = ({ currentTarget: video, clientX, clientY }: OnVideo) =>
  pointOn(video.getBoundingClientRect(), frameSize(video), clientX, clientY)

const elementUnder = (event: OnVideo, { window, elements }: MirrorElements) => {
  const point = pointOf(event)
  return point && elementAt(elements, window.x + point.fx * window.width, window.y + point.fy * window.height)
}

interface Props {
  stream: MediaStream
  name: string
  pick: PaneState['pick']
  onInput(input: MirrorInput): void
  /** Called for a press in pick mode, with null if there is no element. */
  onChoose(element: MirrorElement | null, answer: MirrorElements, video: HTMLVideoElement): void
}

/** The live picture of a window. Mouse events are sent to the real window; in pick mode they select an element. */
export const Picture = ({ stream, name, pick, onInput, onChoose }: Props) => {
  const video = useRef<HTMLVideoElement>(null)
  useEffect(() => {
    if (video.current) video.current.srcObject = stream
  }, [stream])
  const pickable = pick === 'reading' ? null : pick
  const [hover, setHover] = useState<MirrorElement | null>(null)
  if (hover && !pickable) setHover(null)
  const lastWheel = useRef(Number.NEGATIVE_INFINITY)

  const sendGesture = (event: OnVideo, gesture: MirrorGesture) => {
    const point = pointOf(event)
    if (point) onInput({ ...gesture, x: point.fx, y: point.fy })
  }
  const handlePress = (event: OnVideo) => {
    event.preventDefault()
    if (pickable) onChoose(elementUnder(event, pickable), pickable, event.currentTarget)
    if (!pick) sendGesture(event, { kind: 'click', button: event.button === 2 ? 'right' : 'left' })
  }
  // Sends one wheel event, which brings the real window to the front. The window then receives the next events itself,
  // so pause.
  const sendWheel = (event: WheelEvent<HTMLVideoElement>) => {
    if (pick || event.deltaY === 0 || event.timeStamp - lastWheel.current < WHEEL_PAUSE_MS) return
    lastWheel.current = event.timeStamp
    sendGesture(event, { kind: 'wheel', dy: event.deltaY > 0 ? -WHEEL_LINES : WHEEL_LINES })
  }

  return (
    <>
      <video
        ref={video}
        muted
        autoPlay
        disablePictureInPicture
        aria-label={name}
        onMouseDown={handlePress}
        onWheel={sendWheel}
        onContextMenu={(event) => event.preventDefault()}
        onMouseMove={pickable ? (event) => setHover(elementUnder(event, pickable)) : undefined}
        onMouseLeave={() => setHover(null)}
        className={classes(
          'absolute inset-0 size-full bg-muted object-contain',
          pickable && 'cursor-crosshair',
        )}
      />
      {pickable && hover && video.current && (
        <Outline video={video.current} answer={pickable} element={hover} />
      )}
    </>
  )
}

interface OutlineProps {
  video: HTMLVideoElement
  answer: MirrorElements
  element: MirrorElement
}

const Outline = ({ video, answer, element: { role, name, bounds } }: OutlineProps) => {
  const box = { left: 0, top: 0, width: video.clientWidth, height: video.clientHeight }
  const picture = pictureIn(box, frameSize(video))
  if (!picture) return null
  const place = outlineOn(picture, answer.window, bounds)
  return (
    <div style={place} className="pointer-events-none absolute bg-info/15 outline-2 outline-info">
      <span
        className={classes(
          'absolute rounded-lg bg-info px-1.5 text-xs whitespace-nowrap text-background',
          place.top < LABEL_HEIGHT ? 'top-1' : 'bottom-full mb-1',
          place.left > box.width / 2 ? 'right-0' : 'left-0',
        )}
      >
        {name ? `${role} "${[...name].slice(0, LABEL_CHARS).join('')}"` : role}
      </span>
    </div>
  )
}
