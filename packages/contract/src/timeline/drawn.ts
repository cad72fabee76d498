import type { TimelineCheck } from './check/check-result'
import { KEY_PROPS, type KeyProp, type Timeline, type TimelineKey } from './document'
import { frameOf, secondsOf } from './frames'

/** The frames in which a clip is visible and audible, and the lengths of its fades in frames. */
export interface DrawnClip {
  id: string
  track: string
  start: number
  /** Exclusive. */
  end: number
  /** Extra frames that a dissolve needs before the start and after the end. */
  pre: number
  post: number
  fadeIn: number
  fadeOut: number
  soundIn: number
  soundOut: number
}

/** The range of frames and the fades of every valid clip, by clip id. */
export const timelineDrawn = (timeline: Timeline, check: TimelineCheck): Map<string, DrawnClip> => {
  const spans = new Map(check.spans.map((span) => [span.id, span]))
  const drawn = new Map<string, DrawnClip>()
  const framesOf = (seconds?: number): number => (seconds ? frameOf(seconds, timeline.fps) : 0)
  for (const track of timeline.tracks) {
    const placed = track.clips
      .flatMap((clip) => {
        const span = spans.get(clip.id)
        return span ? [{ span, clip }] : []
      })
      .sort((a, b) => a.span.start - b.span.start)
    placed.forEach(({ clip, span }, i) => {
      const next = placed[i + 1]
      const into = clip.transitionIn
      const out = 'transitionOut' in clip ? clip.transitionOut : undefined
      const following = next?.span.start === span.end ? next.clip.transitionIn : undefined
      const nextDissolve = following?.kind === 'dissolve' ? framesOf(following.seconds) : 0
      const fadeIn = framesOf(into?.seconds)
      const fadeOut = framesOf(out?.seconds)
      drawn.set(clip.id, {
        id: span.id,
        track: span.track,
        start: span.start,
        end: span.end,
        pre: into?.kind === 'dissolve' ? Math.floor(fadeIn / 2) : 0,
        post: nextDissolve - Math.floor(nextDissolve / 2),
        fadeIn,
        fadeOut,
        soundIn: fadeIn,
        soundOut: nextDissolve || fadeOut,
      })
    })
  }
  return drawn
}

/** The factor that fades and dissolves apply to a clip's opacity at a frame. */
export const alphaAt = ({ start, end, pre, post, fadeIn, fadeOut }: DrawnClip, frame: number): number => {
  const from = start - pre
  const to = end + post
  if (frame < from || frame >= to) return 0
  const rising = fadeIn > 0 ? Math.min(1, (frame - from) / fadeIn) : 1
  const falling = fadeOut > 0 ? Math.min(1, (to - 1 - frame) / fadeOut) : 1
  return Math.max(0, rising * falling)
}

/** The value of an animated property, `seconds` after the clip's start; undefined when no key sets it. */
export const keyValue = (
  keys: readonly TimelineKey[] | undefined,
  prop: KeyProp,
  seconds: number,
  fps: number,
): number | undefined => {
  const points = (keys ?? []).flatMap((key) => {
    const value = key[prop]
    return typeof value === 'number' ? [{ t: secondsOf(frameOf(key.t, fps), fps), value }] : []
  })
  const last = points.findLast(({ t }) => t <= seconds)
  const next = points.find(({ t }) => t > seconds)
  if (!last || !next) return (last ?? next)?.value
  return last.value + ((next.value - last.value) * (seconds - last.t)) / (next.t - last.t)
}

/** The properties that are set by at least one key. */
export const keyedProps = (keys: readonly TimelineKey[] | undefined): KeyProp[] =>
  KEY_PROPS.filter((prop) => keys?.some((key) => typeof key[prop] === 'number'))
