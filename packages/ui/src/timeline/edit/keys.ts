import {
  type EditResult,
  frameOf,
  KEY_PROPS,
  type KeyProp,
  keyedProps,
  keyValue,
  roundSeconds,
  secondsOf,
  type TextClip,
  TIMELINE_MAX_KEYS,
  type Timeline,
  type TimelineClip,
  type TimelineKey,
  type VideoClip,
} from '@pelmoria/contract'
import { clipById, isText, lengthOf, refused, startOf, withClip, without } from './clips'
import { EDIT_COPY } from './texts'

const roundValue = (value: number): number => Math.round(value * 1e6) / 1e6

/** The values of all animated properties at a frame of the clip. */
const valuesAt = (keys: readonly TimelineKey[], frame: number, fps: number): Partial<TimelineKey> =>
  Object.fromEntries(
    keyedProps(keys).map((prop) => [prop, roundValue(keyValue(keys, prop, secondsOf(frame, fps), fps) ?? 0)]),
  )

/** The keyframes for a part of a clip, chosen so that each frame looks as before. */
export const sliceKeys = (
  keys: readonly TimelineKey[] | undefined,
  from: number,
  to: number,
  fps: number,
): TimelineKey[] => {
  if (!keys?.length) return []
  const placed = keys.map((key) => ({ key, frame: frameOf(key.t, fps) }))
  // If the motion continues beyond an edge, that edge needs a keyframe with every animated property.
  const edges = [
    ...(placed.some(({ frame }) => frame < from) ? [from] : []),
    ...(placed.some(({ frame }) => frame > to) ? [to] : []),
  ]
  const inner = placed.filter(({ frame }) => frame >= from && frame <= to)
  const frames = [...new Set([...edges, ...inner.map(({ frame }) => frame)])].sort((a, b) => a - b)
  return frames.map((frame) => ({
    t: roundSeconds(secondsOf(frame - from, fps)),
    ...(edges.includes(frame) && valuesAt(keys, frame, fps)),
    ...without(inner.find((one) => one.frame === frame)?.key ?? {}, 't'),
  }))
}

export const withKeys = <Clip extends TimelineClip>(clip: Clip, keys: readonly TimelineKey[]): Clip =>
  keys.length > 0 ? { ...clip, keys } : without(clip, 'keys')

export const keysOf = (clip: TimelineClip): readonly TimelineKey[] => ('keys' in clip && clip.keys) || []

/** Adds a keyframe at a time of the timeline. */
export const addKey = (timeline: Timeline, id: string, seconds: number): EditResult => {
  const { fps } = timeline
  const found = clipById(timeline, id)
  if (!found || found.track.kind === 'audio') return refused(EDIT_COPY.none)
  const clip = found.clip as VideoClip | TextClip
  const keys = keysOf(clip)
  const frame = frameOf(seconds, fps) - startOf(clip, fps)
  if (frame < 0 || frame > lengthOf(clip, fps)) return refused(EDIT_COPY.keyOutside)
  if (keys.some(({ t }) => frameOf(t, fps) === frame)) return refused(EDIT_COPY.keyThere)
  if (keys.length >= TIMELINE_MAX_KEYS) return refused(EDIT_COPY.keysFull)
  const t = roundSeconds(secondsOf(frame, fps))
  const changed =
    keys.length > 0
      ? withKeys(
          clip,
          [...keys, { t, ...valuesAt(keys, frame, fps) }].sort((a, b) => a.t - b.t),
        )
      : withKeys(without(clip, ...KEY_PROPS), [firstKey(clip, t)])
  return { ok: true, timeline: { ...withClip(timeline, found, changed), version: 2 } } // version 1 has no keyframes
}

/** The first keyframe copies the clip's own position, opacity and scale. */
const firstKey = (clip: VideoClip | TextClip, t: number): TimelineKey => {
  const { x = 0.5, y = 0.5 } = clip
  if (isText(clip)) return { t, x, y, opacity: 1 }
  const { opacity = 1, scale } = clip
  return { t, x, y, opacity, ...(scale !== undefined && { scale }) }
}

/** Removes a keyframe. The values of the last one become the clip's own. */
export const removeKey = (timeline: Timeline, id: string, index: number): EditResult => {
  const found = clipById(timeline, id)
  const keys = found ? keysOf(found.clip) : []
  const removed = keys[index]
  if (!found || !removed) return refused(EDIT_COPY.none)
  const left = keys.filter((key) => key !== removed)
  const own: readonly KeyProp[] = isText(found.clip) ? ['x', 'y'] : KEY_PROPS
  const values = own.flatMap((prop) => (removed[prop] === undefined ? [] : [[prop, removed[prop]]]))
  const clip = withKeys(found.clip, left)
  return {
    ok: true,
    timeline: withClip(timeline, found, left.length > 0 ? clip : { ...clip, ...Object.fromEntries(values) }),
  }
}

/** A clip's position, scale and opacity at a time after its start. Properties that are not set are left out. */
export const placeAt = (
  clip: VideoClip | TextClip,
  seconds: number,
  fps: number,
): { [Prop in KeyProp]?: number } =>
  Object.fromEntries(
    KEY_PROPS.flatMap((prop) => {
      const own = prop in clip ? (clip as VideoClip)[prop] : undefined
      const value = keyValue(clip.keys, prop, seconds, fps) ?? own
      return value === undefined ? [] : [[prop, value]]
    }),
  )
