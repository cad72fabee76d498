import { type RefObject, useLayoutEffect } from 'react'

interface Wanted {
  url: string | undefined
  /** The position within the medium. */
  seconds: number
  /** 0 to 1. */
  volume: number
  playing: boolean
}

/** How many seconds a medium may be off the play head during playback. Each correction causes a short stop. */
const PLAYING_DRIFT = 0.3
/** The same while paused. Shorter than any frame. */
const STANDING_DRIFT = 0.002

/** Synchronises a media element with the play head, which has its own clock. */
export const useSyncedPlayback = (
  element: RefObject<HTMLMediaElement | null>,
  { url, seconds, volume, playing }: Wanted,
): void => {
  // biome-ignore lint/correctness/useExhaustiveDependencies: another address starts at its beginning
  useLayoutEffect(() => {
    const media = element.current
    if (!media) return
    media.volume = volume
    media.muted = volume === 0
    const mustPause = !playing && !media.paused
    if (mustPause) media.pause()
    const drift = Math.abs(media.currentTime - seconds)
    // While playing, never seek during a seek: on a slow PC none would ever finish.
    const isOutOfSync = playing ? drift > PLAYING_DRIFT && !media.seeking : drift > STANDING_DRIFT
    // A video that is paused at the right time may still show the frame before. Seeking makes the browser draw the
    // right one.
    if (isOutOfSync || mustPause) media.currentTime = seconds
    // At the end, `play` would start again from the beginning. The browser may forbid the page to play sound.
    if (playing && media.paused && !media.ended) media.play().catch(() => {})
  }, [element, url, seconds, volume, playing])
}
