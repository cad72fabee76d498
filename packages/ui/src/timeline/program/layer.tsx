import type { TextClip, TimelineClip, TrackKind, VideoClip } from '@pelmoria/contract'
import { type CSSProperties, type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { isText } from '../edit/clips'
import { placeAt } from '../edit/keys'
import type { LoadedMedia } from '../media/media-store'
import { TL } from '../texts'
import { placeStyle } from './place-style'
import { TextLayer } from './text-layer'
import { useSyncedPlayback } from './use-in-step'

interface Props {
  kind: TrackKind
  clip: TimelineClip
  /** Its position in the drawing order; higher ones are in front. */
  z: number
  time: number
  fps: number
  alpha: number
  gain: number
  playing: boolean
  media?: LoadedMedia
  /** A small picture, in base64, until the medium is there. */
  poster?: string
}

/** Seconds added to a clip's time, which is rounded and may lie just before the intended frame. */
const WITHIN_FRAME = 0.001
const REDRAW_DELAY_MS = 100

/** Shows or plays one clip at the time of the play head. */
export const Layer = ({ kind, clip, z, time, fps, alpha, gain, playing, media, poster }: Props) => {
  const since = time - clip.at
  const place = kind === 'audio' ? {} : placeAt(clip as VideoClip | TextClip, since, fps)
  if (isText(clip)) return <TextLayer clip={clip} z={z} place={place} alpha={alpha} />

  const url = media?.url
  const playback = {
    url,
    seconds: Math.max(0, clip.in + since + WITHIN_FRAME),
    volume: Math.min(1, (clip.volume ?? 1) * gain),
    playing,
  }
  if (kind === 'audio') return url && <Sound {...playback} />

  const style = { ...placeStyle(place, alpha), zIndex: z }
  const picture = media?.kind === 'image' ? url : poster && `data:image/jpeg;base64,${poster}`
  if (url && media.kind !== 'image') return <Film {...playback} style={style} />
  if (picture) return <img src={picture} alt="" style={style} />
  return <NoPicture style={style}>{media && TL.noPreview}</NoPicture>
}

const NoPicture = ({ style, children }: { style: CSSProperties; children: ReactNode }) => (
  <div style={{ aspectRatio: '16 / 9', ...style }} className="grid place-items-center text-sm text-white/70">
    {children}
  </div>
)

interface Playback {
  url: string | undefined
  seconds: number
  volume: number
  playing: boolean
}

/**
 * A paused video sometimes keeps showing the frame before a seek. One more seek, to a slightly later time within the same
 * frame, makes the browser draw it.
 */
const useRedraw = (
  element: RefObject<HTMLVideoElement | null>,
  { url, seconds, playing }: Playback,
): void => {
  // biome-ignore lint/correctness/useExhaustiveDependencies: another film is drawn again too
  useLayoutEffect(() => {
    const film = element.current
    if (!film || playing) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const redraw = () => {
      if (film.seeking) return // the end of that seek calls `redrawSoon`
      stop()
      film.currentTime = seconds + WITHIN_FRAME / 2
    }
    const redrawSoon = () => {
      clearTimeout(timer)
      timer = setTimeout(redraw, REDRAW_DELAY_MS)
    }
    const stop = () => {
      clearTimeout(timer)
      film.removeEventListener('loadeddata', redrawSoon)
      film.removeEventListener('seeked', redrawSoon)
    }
    film.addEventListener('loadeddata', redrawSoon)
    film.addEventListener('seeked', redrawSoon)
    return stop
  }, [element, url, seconds, playing])
}

const Film = ({ style, ...playback }: Playback & { style: CSSProperties }) => {
  const element = useRef<HTMLVideoElement>(null)
  /** Some browsers cannot decode videos of phones, and only play their sound, without an error. */
  const [hasNoPicture, setHasNoPicture] = useState(false)
  useSyncedPlayback(element, playback)
  useRedraw(element, playback)
  return (
    <>
      {/* biome-ignore lint/a11y/useMediaCaption: the timeline's subtitles are layers of their own */}
      <video
        ref={element}
        src={playback.url}
        style={style}
        preload="auto"
        playsInline
        onLoadedMetadata={({ currentTarget }) => setHasNoPicture(currentTarget.videoWidth === 0)}
        onError={() => setHasNoPicture(true)}
      />
      {hasNoPicture && <NoPicture style={style}>{TL.noPreview}</NoPicture>}
    </>
  )
}

const Sound = (playback: Playback) => {
  const element = useRef<HTMLAudioElement>(null)
  useSyncedPlayback(element, playback)
  // biome-ignore lint/a11y/useMediaCaption: the timeline's subtitles are layers of their own
  return <audio ref={element} src={playback.url} preload="auto" />
}
