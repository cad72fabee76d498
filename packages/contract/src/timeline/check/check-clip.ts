/*
 * Validates one raw clip of a timeline and converts its times from seconds to frames. checkClip
 * hands the fields to the text or media checks, which add their findings to the shared report and
 * return the clip's length if it can be known. Whether the clip is valid then follows from the
 * number of errors added meanwhile, so every check that can fault it has to run before that
 * comparison. Only a valid clip gets the details of its source attached.
 */
import { type Fields, finite, isRecord } from '../../common'
import { TIMELINE_MAX_SECONDS, type TrackKind } from '../document'
import { frameOf } from '../frames'
import { isStillFile } from '../media-path'
import { KEYS, V2_KEYS } from './allowed-keys'
import { checkKeys, checkTransition, type PlacedTransition } from './check-motion'
import { inside, type Place, type Report } from './report'

const TEXT_MAX = 500
const COLOR = /^#([0-9a-f]{6}|[0-9a-f]{8})$/i

/** A valid clip, with its start and end in frames. */
export interface PlacedClip {
  id: string
  place: Place
  start: number
  /**
   * Exclusive, as it is the start plus the length: a clip at 2 s that lasts 1.5 s covers frames 60
   * to 104 at 30 fps, and its end is 105.
   */
  end: number
  clip: Fields
  into: PlacedTransition | null
  /**
   * Null for every audio clip, because audio has no closing transition.
   */
  out: PlacedTransition | null
  /** The source is a still image, so it never runs out of frames. */
  still: boolean
  /** The number of frames in the source; null when its length could not be read. */
  sourceFrames?: number | null
}

/** The valid clip, or the frame at which an invalid one would end. Null when that is unknown. */
export type ClipOutcome = { placed: PlacedClip } | { faultyEnd: number } | null

export const checkClip = (report: Report, place: Place, raw: unknown, track: TrackKind): ClipOutcome => {
  if (!isRecord(raw)) {
    report.error(place, '클립은 객체여야 해요')
    return null
  }
  // The report may already hold errors from elsewhere, so only growth beyond this count marks the
  // clip as faulty. Warnings don't count.
  const before = report.errors.length
  report.checkKeys(place, raw, KEYS[track])
  report.newerKeys(place, raw, V2_KEYS[track])
  report.checkId(place, raw.id)
  report.checkNumber(place, raw, 'at', 0, TIMELINE_MAX_SECONDS, true)
  const isText = track === 'text'
  const seconds = isText ? checkText(report, place, raw) : checkMedia(report, place, raw, track)
  // Stays undefined without a frame rate or a usable length. The key check below receives it in
  // that state too.
  const length = report.fps && seconds !== undefined ? framesIn(raw, isText, report.fps) : undefined
  const into = checkTransition(report, place, raw, track, 'transitionIn')
  const out = track === 'audio' ? null : checkTransition(report, place, raw, track, 'transitionOut')
  if (track !== 'audio') checkKeys(report, place, raw, track, length)

  const at = finite(raw.at)
  if (!report.fps || length === undefined || at === undefined || typeof raw.id !== 'string') return null
  const start = frameOf(at, report.fps)
  const end = start + length
  // Comes before the length check, so a clip with other errors is not also reported as too short.
  // The caller still learns where it would have ended.
  if (report.errors.length > before) return { faultyEnd: end }
  // A positive length in seconds can still vanish in frames: at 30 fps, 0.01 s is less than a
  // third of one.
  if (length < 1) {
    report.error(place, '클립이 한 프레임보다 짧아요')
    return null
  }
  const source = isText ? {} : sourceOf(report, String(raw.media), report.fps)
  // The spread comes last so that the source's own value for still replaces the default false.
  return { placed: { id: raw.id, place, start, end, clip: raw, into, out, still: false, ...source } }
}

/**
 * For media, both ends are converted before subtracting, so the length is the distance between two
 * source frames: in 2 and out 5 at 30 fps give 150 - 60 = 90.
 */
const framesIn = (clip: Fields, isText: boolean, fps: number): number =>
  isText
    ? frameOf(Number(clip.duration), fps)
    : frameOf(Number(clip.out), fps) - frameOf(Number(clip.in), fps)

/** Validates the fields of a text clip; returns its length in seconds. */
const checkText = (report: Report, place: Place, clip: Fields): number | undefined => {
  const { text } = clip
  const where = inside(place, 'text')
  // Text of nothing but whitespace counts as empty. Spreading counts code points, so an emoji
  // stored as a surrogate pair counts once. Line breaks are control characters themselves and are
  // removed before that test, while a tab is still refused.
  if (typeof text !== 'string' || text.trim() === '') report.error(where, 'text가 비어 있어요')
  else if ([...text].length > TEXT_MAX) report.error(where, `text는 ${TEXT_MAX}자까지예요`)
  else if (/\p{Cc}/u.test(text.replaceAll('\n', '')))
    report.error(where, 'text에 줄바꿈(\\n) 말고 제어 문자가 있어요')
  report.checkNumber(place, clip, 'duration', 0, TIMELINE_MAX_SECONDS, true)
  report.checkNumber(place, clip, 'x', -1, 2)
  report.checkNumber(place, clip, 'y', -1, 2)
  report.checkNumber(place, clip, 'size', 0.005, 1)
  report.checkNumber(place, clip, 'max_width', 0.05, 4)
  // Only undefined counts as not set; an explicit null goes through the test and fails it.
  const checkIfSet = (key: string, holds: (value: unknown) => boolean, message: string): void => {
    if (clip[key] !== undefined && !holds(clip[key])) report.error(inside(place, key), message)
  }
  for (const key of ['color', 'outline', 'box'])
    checkIfSet(
      key,
      (value) => typeof value === 'string' && COLOR.test(value),
      `${key}는 "#rrggbb"나 "#rrggbbaa"여야 해요`,
    )
  checkIfSet('bold', (value) => typeof value === 'boolean', 'bold는 true나 false여야 해요')
  checkIfSet('font', (value) => value === 'sans' || value === 'serif', 'font는 sans나 serif여야 해요')
  checkIfSet(
    'align',
    (value) => value === 'left' || value === 'center' || value === 'right',
    'align은 left, center, right 중 하나여야 해요',
  )
  // Returned even if other fields are faulty, so that checkClip can still work out the clip's end.
  return finite(clip.duration)
}

/** Validates the fields of a video or audio clip; returns its length in seconds. */
const checkMedia = (
  report: Report,
  place: Place,
  clip: Fields,
  track: 'video' | 'audio',
): number | undefined => {
  report.checkNumber(place, clip, 'in', 0, TIMELINE_MAX_SECONDS, true)
  report.checkNumber(place, clip, 'out', 0, TIMELINE_MAX_SECONDS, true)
  report.checkNumber(place, clip, 'volume', 0, 4)
  if (track === 'video') {
    report.checkNumber(place, clip, 'x', -1, 2)
    report.checkNumber(place, clip, 'y', -1, 2)
    report.checkNumber(place, clip, 'scale', 0.01, 4)
    report.checkNumber(place, clip, 'opacity', 0, 1)
  } else {
    report.checkNumber(place, clip, 'fadeIn', 0, TIMELINE_MAX_SECONDS)
    report.checkNumber(place, clip, 'fadeOut', 0, TIMELINE_MAX_SECONDS)
  }
  // Looks at own keys only, so a name such as "constructor" is not found through the prototype.
  const known = typeof clip.media === 'string' && Object.hasOwn(report.media, clip.media)
  if (!known) report.error(inside(place, 'media'), `media "${clip.media}"가 media 목록에 없어요`)
  const from = finite(clip.in)
  const to = finite(clip.out)
  // Stays undefined when out is not after in, and checkClip then returns null, as no end can be
  // computed.
  let seconds: number | undefined
  if (from !== undefined && to !== undefined) {
    if (to > from) seconds = to - from
    else report.error(inside(place, 'out'), 'out은 in보다 뒤여야 해요')
  }
  // A missing fade counts as 0. With in 0 and out 3, fades of 2 and 1.5 add up to 3.5 and are
  // refused.
  const fades = (finite(clip.fadeIn) ?? 0) + (finite(clip.fadeOut) ?? 0)
  // Floating-point sums: fades that fill the clip exactly may add up to slightly more, as 0.1 + 0.2 does.
  if (track === 'audio' && seconds !== undefined && fades > seconds + 1e-9)
    report.error(place, 'fadeIn과 fadeOut을 더하면 클립 길이보다 길어요')
  if (known) checkSource(report, place, clip, track)
  return seconds
}

/**
 * Compares the clip with what is known about its file. Without any source information these checks
 * are skipped.
 */
const checkSource = (report: Report, place: Place, clip: Fields, track: 'video' | 'audio'): void => {
  if (!report.sources) return
  const media = String(clip.media)
  const source = Object.hasOwn(report.sources, media) ? report.sources[media] : undefined
  // Only a warning, so a clip whose file is missing can still be placed and leaves a gap.
  if (!source?.kind) {
    report.warn(place, `media "${media}"를 찾지 못해서 이 자리는 비어요`)
    return
  }
  if (track === 'video' && source.kind === 'audio')
    report.error(inside(place, 'media'), `"${media}"는 소리라서 video 트랙에 놓을 수 없어요`)
  // A video that has sound may be used on an audio track; an image or a silent video may not.
  if (track === 'audio' && (source.kind === 'image' || (source.kind === 'video' && !source.audio)))
    report.error(inside(place, 'media'), `"${media}"에는 소리가 없어서 audio 트랙에 놓을 수 없어요`)
  const out = finite(clip.out)
  // An image has no length to exceed, so out is compared only for sound and video.
  if (source.kind === 'image' || !report.fps || out === undefined) return
  if (source.seconds === null) report.warn(place, `"${media}"의 길이를 몰라서 in·out을 확인하지 못했어요`)
  else if (frameOf(out, report.fps) > frameOf(source.seconds, report.fps))
    report.error(inside(place, 'out'), `out(${out})이 원본 길이(${source.seconds}초)보다 길어요`)
}

/**
 * Without an entry in sources, the file path alone decides whether it is a still, and sourceFrames
 * stays unset. Null instead means that the source was found but its length is unknown.
 */
const sourceOf = (
  { media, sources }: Report,
  name: string,
  fps: number,
): Pick<PlacedClip, 'still' | 'sourceFrames'> => {
  const source = sources && Object.hasOwn(sources, name) ? sources[name] : undefined
  if (!source) {
    const entry = media[name]
    return { still: isRecord(entry) && typeof entry.file === 'string' && isStillFile(entry.file) }
  }
  if (source.kind === null || source.kind === 'image') return { still: source.kind === 'image' }
  return { still: false, sourceFrames: source.seconds === null ? null : frameOf(source.seconds, fps) }
}
