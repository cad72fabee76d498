/*
 * Tests the timeline edits with small films that have fixed expected results, and with a long
 * chain of random edits that must keep general rules. The small tests build a film, apply an edit,
 * and compare the resulting clip or the reason for refusal. The random test takes its films and
 * choices from one seeded generator, feeds each accepted result into the next edit, and compares
 * `picture` before and after splits and trims.
 */
import {
  type AudioClip,
  checkTimeline,
  type EditResult,
  frameOf,
  secondsOf,
  serializeTimeline,
  type TextClip,
  type Timeline,
  type TimelineClip,
  type TimelineSources,
  timelineDrawn,
  type VideoClip,
} from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { checked, clipById, endOf, lengthOf, startOf } from './clips'
import { aspectOf, aspectSize, setAspect } from './frame-shape'
import { addKey, placeAt, removeKey } from './keys'
import { moveClip, removeClip, splitClip, trimClip } from './move-and-cut'
import { changedClips, readTimeline } from './read-timeline'
import { EDIT_COPY } from './texts'
import { setFade, setTransition, soundAt, transitionRoom } from './transitions'

/**
 * The default source range lasts 2 s, so clips at 0 and 2 touch, as a dissolve between them
 * requires.
 */
const video = (id: string, at: number, more: Partial<VideoClip> = {}): VideoClip => ({
  id,
  media: 'a',
  at,
  in: 1,
  out: 3,
  ...more,
})
const film = (clips: VideoClip[], more: Partial<Timeline> = {}): Timeline => ({
  version: 1,
  fps: 30,
  width: 1920,
  height: 1080,
  media: { a: { file: 'a.mp4' } },
  tracks: [
    { id: 'V1', kind: 'video', clips },
    { id: 'A1', kind: 'audio', clips: [] },
  ],
  ...more,
})
const made = (result: EditResult): Timeline => {
  if (!result.ok) throw new Error(result.why)
  return result.timeline
}
const clipOf = (result: EditResult, id: string): TimelineClip | undefined => clipById(made(result), id)?.clip

test('a clip moves to whole frames, and a dissolve goes with its neighbour', () => {
  const pair = film([video('a', 0), video('b', 2, { transitionIn: { kind: 'dissolve', seconds: 1 } })])
  expect(clipOf(moveClip(pair, 'b', 'V1', 3.3333), 'b')).toEqual(video('b', 3.3333))
  expect(moveClip(pair, 'a', 'V1', 9)).toMatchObject({ ok: true, note: EDIT_COPY.dissolveDropped })
  // 1.9667 s is frame 59, one frame before `a` ends at frame 60.
  expect(moveClip(pair, 'b', 'V1', 1.9667)).toEqual({ ok: false, why: EDIT_COPY.overlap })
  expect(moveClip(pair, 'b', 'A1', 0)).toEqual({ ok: false, why: EDIT_COPY.kind })
  expect(removeClip(pair, 'x')).toEqual({ ok: false, why: EDIT_COPY.none })
})

test('a trim stops at the ends of its source, and at one frame', () => {
  const one = film([video('a', 5, { in: 2, out: 4 })])
  expect(clipOf(trimClip(one, 'a', 'start', 0), 'a')).toMatchObject({ at: 3, in: 0, out: 4 })
  // With `in` at 2 in a 6 s source, 4 s remain after the start at 5, so the end stops at 9 s. A
  // clip that already ends there is refused instead.
  expect(clipOf(trimClip(one, 'a', 'end', 20, 6), 'a')).toMatchObject({ at: 5, in: 2, out: 6 })
  expect(trimClip(film([video('a', 5, { in: 2, out: 6 })]), 'a', 'end', 20, 6)).toEqual({
    ok: false,
    why: EDIT_COPY.source,
  })
  expect(trimClip(one, 'a', 'end', 5)).toEqual({ ok: false, why: EDIT_COPY.short })
  // One frame is allowed wherever the clip stands, though seconds are rounded.
  for (let frame = 0; frame < 90; frame += 1) {
    const placed = film([video('a', Math.round((frame / 30) * 1e4) / 1e4)])
    expect(trimClip(placed, 'a', 'end', (frame + 1) / 30)).toMatchObject({ ok: true })
  }
})

test('a transition is as long as there is room, and a sound fades by itself', () => {
  const pair = film([video('a', 0), video('b', 2)])
  const sources: TimelineSources = { a: { kind: 'video', seconds: 3.1, audio: true } }
  // `a` has 3 unused source frames after its `out`: 3.1 s is frame 93 and 3 s is frame 90. The
  // expected room is 6 frames, the 0.2 s to which the request for 10 s is cut.
  expect(transitionRoom(pair, 'b', 'in', 'dissolve', sources)).toBe(6)
  expect(clipOf(setTransition(pair, 'b', 'in', 'dissolve', 10, sources), 'b')).toMatchObject({
    transitionIn: { kind: 'dissolve', seconds: 0.2 },
  })
  expect(setTransition(pair, 'a', 'in', 'dissolve', 1)).toEqual({ ok: false, why: EDIT_COPY.noRoom })
  const sound: AudioClip = { id: 's', media: 'a', at: 0, in: 0, out: 2, fadeIn: 1.5 }
  const track = film([], { tracks: [{ id: 'A1', kind: 'audio', clips: [sound] }] })
  expect(clipOf(setFade(track, 's', 'out', 9), 's')).toMatchObject({ fadeOut: 0.5 })
  expect(clipOf(setFade(track, 's', 'in', 0), 's')).toEqual({ id: 's', media: 'a', at: 0, in: 0, out: 2 })
})

test('the first key takes over where the clip stands, and the last one gives it back', () => {
  const one = film([video('a', 1, { x: 0.2 })])
  const keyed = addKey(one, 'a', 1.5)
  // The clip's own `x` moves into the key, while `y` and `opacity` get their defaults. `t` counts
  // from the clip's start: 1.5 - 1 = 0.5.
  expect(clipOf(keyed, 'a')).toEqual({ ...video('a', 1), keys: [{ t: 0.5, x: 0.2, y: 0.5, opacity: 1 }] })
  // At 30 fps both 1.5 s and 1.51 s are frame 45, and `addKey` refuses a second key on a frame.
  expect(addKey(made(keyed), 'a', 1.51)).toEqual({ ok: false, why: EDIT_COPY.keyThere })
  expect(addKey(one, 'a', 3.5)).toEqual({ ok: false, why: EDIT_COPY.keyOutside })
  expect(clipOf(removeKey(made(keyed), 'a', 0), 'a')).toMatchObject({ x: 0.2, y: 0.5, opacity: 1 })
})

test('the shape of the frame keeps its shorter side', () => {
  const wide = film([])
  expect(aspectSize(wide, '9:16')).toEqual({ width: 1080, height: 1920 })
  expect(aspectOf({ ...wide, width: 1918 })).toBeUndefined()
  expect(setAspect({ ...wide, width: 4800, height: 2700 }, '9:16')).toEqual({
    ok: false,
    why: EDIT_COPY.tooBig,
  })
})

test('a faulty file is shown as far as it makes sense, and cannot be edited', () => {
  expect(readTimeline('{')).toMatchObject({ shown: null, editable: false, check: { frames: 0 } })
  const text = JSON.stringify({
    ...film([video('a', 0)]),
    color: 1,
    tracks: [null, { id: 'V1', kind: 'video', clips: [video('a', 0), {}] }],
  })
  // `toMatchObject` also compares array lengths, so this shows that the null track and the empty
  // clip are left out.
  expect(readTimeline(text)).toMatchObject({
    editable: false,
    shown: { fps: 30, tracks: [{ id: 'V1', clips: [{ id: 'a' }] }] },
  })
  const before = film([video('a', 0), video('b', 2), video('c', 4)])
  const after = film([video('a', 0), video('b', 2, { volume: 0 }), video('d', 6)])
  expect(changedClips(before, after)).toEqual({ changed: ['b', 'd'], removed: 1 })
})

/** A random number generator with a seed, so that each run makes the same edits. */
const seededRandom = (seed: number) => {
  let state = seed
  return (below: number): number => {
    // `Math.imul` keeps the low 32 bits exactly, where a plain product could exceed 2 ** 53 and
    // lose them. `>>> 0` makes the state non-negative.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return Math.floor((state / 2 ** 32) * below)
  }
}

const RATES = [23.976, 24, 25, 29.97, 30, 50, 59.94, 60]
/**
 * The length must agree with the 20 that the random test passes to `trimClip`, or trims and checks
 * would assume different source ends.
 */
const SOURCES: TimelineSources = { a: { kind: 'video', seconds: 20, audio: true } }

const randomFilm = (below: (n: number) => number): Timeline => {
  const fps = RATES[below(RATES.length)] ?? 30
  const clipsOf = (prefix: string, make: (id: string, at: number, seconds: number) => object) => {
    let at = below(20) / 10
    return Array.from({ length: 1 + below(4) }, (_, i) => {
      const seconds = 0.3 + below(40) / 10
      const clip = make(`${prefix}${i}`, at, seconds)
      at += seconds + (below(2) ? 0.1 + below(10) / 10 : 0.05)
      return clip
    })
  }
  // The keys set different properties, so a cut between them has to compute the values that its
  // edge needs.
  const keys = () => [
    { t: 0, x: below(10) / 10 },
    { t: 0.1, scale: 1 + below(9) / 10 },
    { t: 0.3, x: below(10) / 10 },
  ]
  return {
    version: 2,
    fps,
    width: 1280,
    height: 720,
    media: { a: { file: 'a.mp4' } },
    tracks: [
      {
        id: 'V1',
        kind: 'video',
        clips: clipsOf('v', (id, at, seconds) => ({
          id,
          media: 'a',
          at,
          in: below(30) / 10,
          out: 3 + seconds,
          ...(below(2) && { keys: keys() }),
        })) as VideoClip[],
      },
      {
        id: 'A1',
        kind: 'audio',
        clips: clipsOf('s', (id, at, seconds) => ({
          id,
          media: 'a',
          at,
          in: 0,
          out: seconds,
        })) as AudioClip[],
      },
      {
        id: 'T1',
        kind: 'text',
        clips: clipsOf('t', (id, at, duration) => ({ id, text: '제목', at, duration })) as TextClip[],
      },
    ],
  }
}

/** For each frame of the film, every clip on it: its source frame or text, its position, scale and opacity. */
const picture = (
  timeline: Timeline,
  only?: string,
  value: (place: number) => unknown = (place) => place,
): Map<number, unknown[]> => {
  const { fps } = timeline
  const shown = new Map<number, unknown[]>()
  for (const track of timeline.tracks)
    for (const clip of track.clips) {
      if (only && clip.id !== only) continue
      for (let i = 0; i < lengthOf(clip, fps); i += 1) {
        const source = 'in' in clip ? frameOf(clip.in, fps) + i : clip.text
        const place = track.kind === 'audio' ? {} : placeAt(clip as VideoClip, secondsOf(i, fps), fps)
        const frame = startOf(clip, fps) + i
        // The clip's id is not part of an entry, since a split gives the right half a new one.
        // Property names stand beside the values, so an unset property differs from one that is
        // set.
        shown.set(frame, [
          ...(shown.get(frame) ?? []),
          track.id,
          source,
          Object.keys(place),
          ...Object.values(place).map(value),
        ])
      }
    }
  return shown
}

/**
 * Allows a difference below 0.0005, because new keys store rounded values. This makes a matcher,
 * so it belongs on the expected side of a comparison.
 */
const close = (place: number): unknown => expect.closeTo(place, 3)

test('10,000 random edits: valid or refused, and what a cut keeps looks as before', () => {
  const below = seededRandom(7)
  let timeline = randomFilm(below)
  let applied = 0
  for (let edit = 0; edit < 10_000; edit += 1) {
    if (edit % 25 === 0) {
      // Video clips can be longer than the spacing allows for: `in` 0 and `seconds` 1 give a clip
      // of 4 s, but the next one starts at most 2 s after it. Films with errors are drawn again.
      do timeline = randomFilm(below)
      while (checkTimeline(timeline, { sources: SOURCES }).errors.length > 0)
    }
    const { fps } = timeline
    const track = timeline.tracks[below(3)]
    const clip = track?.clips[below(track.clips.length)]
    if (!track || !clip) continue
    // An edit must leave its input untouched, even when it is refused, because undo steps hold on
    // to the same objects.
    const before = serializeTimeline(timeline)
    const time = below(1200) / 100
    const side = below(2) ? 'in' : 'out'
    // An index into the list of edits below. Later checks count on its order: 1 is a trim, 2 a
    // split, 4 a fade, 5 a transition.
    const kind = below(6)
    const made =
      [
        () => moveClip(timeline, clip.id, track.id, time),
        () =>
          trimClip(
            timeline,
            clip.id,
            side === 'in' ? 'start' : 'end',
            time,
            track.kind === 'text' ? null : 20,
          ),
        () => splitClip(timeline, clip.id, time),
        () => (below(4) ? addKey(timeline, clip.id, time) : removeKey(timeline, clip.id, below(3))),
        () => setFade(timeline, clip.id, side, below(20) / 10, SOURCES),
        () => setTransition(timeline, clip.id, 'in', track.kind === 'text' ? 'fade' : 'dissolve', 1, SOURCES),
      ][kind]?.() ?? removeClip(timeline, clip.id)
    // The full check can still turn an accepted edit into a refusal. The film then stays as it was
    // for the next round.
    const result = checked(made, (timeline) => checkTimeline(timeline, { sources: SOURCES }))
    if (kind === 4 || kind === 5) expect(result.ok).toBe(made.ok) // the room that it found is really there
    expect(serializeTimeline(timeline)).toBe(before)
    if (!result.ok) continue
    applied += 1
    expect(checkTimeline(result.timeline, { sources: SOURCES }).errors).toEqual([])
    if (kind === 2) expect(picture(result.timeline)).toEqual(picture(timeline, undefined, close))
    if (kind === 1) {
      const old = picture(timeline, clip.id, close)
      const now = clipById(result.timeline, clip.id)?.clip
      if (!now) throw new Error('the trimmed clip is gone')
      expect([startOf(now, fps), endOf(now, fps)]).toContain(
        side === 'in' ? endOf(clip, fps) : startOf(clip, fps),
      )
      // A trim can also lengthen the clip, and frames that it did not cover before have nothing to
      // be compared with.
      for (const [frame, shown] of picture(result.timeline, clip.id))
        if (old.has(frame)) expect(shown).toEqual(old.get(frame))
    }
    timeline = result.timeline
  }
  // Guards against a run that passes only because nearly all edits were refused.
  expect(applied).toBeGreaterThan(3000)
})

test('a sound is as loud as its ramps say', () => {
  const timeline = film([], {
    tracks: [{ id: 'A1', kind: 'audio', clips: [{ id: 's', media: 'a', at: 1, in: 0, out: 2 }] }],
  })
  const drawn = timelineDrawn(timeline, checkTimeline(timeline)).get('s')
  // The clip covers frames 30 to 89. The level is 0 at frame 30 and 0.5 at frame 45, which is 15
  // of 30 frames later, and it is 0 just outside the clip.
  expect(drawn && [29, 30, 45, 89, 90].map((frame) => soundAt(drawn, frame, 1, 0, 30))).toEqual([
    0, 0, 0.5, 1, 0,
  ])
})
