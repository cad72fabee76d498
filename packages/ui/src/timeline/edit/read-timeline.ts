import {
  checkTimeline,
  type Fields,
  fields,
  finite,
  isRecord,
  parseJson,
  records,
  TIMELINE_FPS,
  type Timeline,
  type TimelineCheck,
  type TimelineClip,
  type TimelineTrack,
} from '@pelmoria/contract'
import { lengthOf, without } from './clips'

export interface ReadTimeline {
  /** The timeline to show. For a file with errors, only its valid parts. */
  shown: Timeline | null
  check: TimelineCheck
  editable: boolean
}

const NOT_JSON = 'JSON으로 읽을 수 없어요'

export const readTimeline = (text: string): ReadTimeline => {
  const raw = parseJson(text)
  if (raw === undefined) {
    const errors = [{ where: '', message: NOT_JSON }]
    const check = { errors, warnings: [], timeline: null, spans: [], frames: 0, seconds: 0 }
    return { shown: null, check, editable: false }
  }
  const check = checkTimeline(raw)
  if (check.timeline) return { shown: check.timeline, check, editable: true }
  return { shown: readValidParts(raw), check, editable: false }
}

const sideLength = (value: unknown, fallback: number): number =>
  Number.isInteger(value) && Number(value) > 0 ? Number(value) : fallback

/** The valid parts of a document with errors: records of the right type, without their invalid fields. */
const readValidParts = (raw: unknown): Timeline | null => {
  if (!isRecord(raw) || !Array.isArray(raw.tracks)) return null
  const fps = TIMELINE_FPS.find((rate) => rate === raw.fps) ?? 30
  const media = Object.entries(fields(raw.media)).filter(
    ([, entry]) => isRecord(entry) && Object.values(entry).every(isString),
  )
  const markers = records(raw.markers).filter(({ at }) => isNumber(at))
  return {
    version: 1,
    fps,
    width: sideLength(raw.width, 1920),
    height: sideLength(raw.height, 1080),
    media: Object.fromEntries(media) as Timeline['media'],
    tracks: records(raw.tracks).flatMap((track) => readTrack(track, fps)),
    markers: markers.map(withValidFields) as unknown as NonNullable<Timeline['markers']>,
  }
}

const isString = (value: unknown): value is string => typeof value === 'string'
const isNumber = (value: unknown): boolean => finite(value) !== undefined
const isTransition = (value: unknown): boolean => isNumber(fields(value).seconds)

/** How to check the fields that are not numbers. */
const FIELD_CHECKS: Readonly<Record<string, (value: unknown) => boolean>> = {
  ...Object.fromEntries(
    ['id', 'media', 'text', 'note', 'color', 'outline', 'box', 'font', 'align'].map((name) => [
      name,
      isString,
    ]),
  ),
  bold: (value) => typeof value === 'boolean',
  transitionIn: isTransition,
  transitionOut: isTransition,
  keys: (value) => Array.isArray(value) && value.every((key) => isNumber(fields(key).t)),
}

const withValidFields = (record: Fields): Fields =>
  Object.fromEntries(
    Object.entries(record).filter(([name, value]) =>
      (Object.hasOwn(FIELD_CHECKS, name) ? FIELD_CHECKS[name] : isNumber)?.(value),
    ),
  )

const TRACK_KINDS: readonly unknown[] = ['video', 'audio', 'text']

const readTrack = ({ id, kind, clips }: Fields, fps: number): TimelineTrack[] => {
  if (!isString(id) || !TRACK_KINDS.includes(kind) || !Array.isArray(clips)) return []
  const requiredField = kind === 'text' ? 'text' : 'media'
  const shown = records(clips)
    .map((clip) => withValidFields(kind === 'text' ? clip : without(clip, 'text')))
    .map((clip): Fields => (requiredField in clip ? clip : { ...clip, [requiredField]: '' }))
    .filter((clip) => {
      const isPlaced = isString(clip.id) && isNumber(clip.at)
      return isPlaced && lengthOf(clip as unknown as TimelineClip, fps) > 0
    })
  return [{ id, kind, clips: shown } as unknown as TimelineTrack]
}

/** The ids of new and changed clips, and the number of removed ones. */
export const changedClips = (
  before: Timeline | null,
  after: Timeline | null,
): { changed: string[]; removed: number } => {
  if (!before || !after) return { changed: [], removed: 0 }
  const old = clipTexts(before)
  const now = clipTexts(after)
  return {
    changed: [...now].flatMap(([id, text]) => (old.get(id) === text ? [] : [id])),
    removed: [...old.keys()].filter((id) => !now.has(id)).length,
  }
}

const clipTexts = ({ tracks }: Timeline): Map<string, string> =>
  new Map(
    tracks.flatMap(({ id, clips }) =>
      clips.map((clip): [string, string] => [clip.id, JSON.stringify([id, clip])]),
    ),
  )
