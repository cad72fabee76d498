/*
 * Checks an unknown value as a timeline and returns the problems found, the clips' frame spans,
 * and the typed document if there are no errors. One Report is made per call and handed to every
 * check, and most checks carry on after a fault so that a single run can list many problems. The
 * head is checked first, then media, tracks and markers, which sets the order of the errors.
 * Within a track, clips are checked one at a time, and those that could be placed are then sorted
 * and compared with their neighbours.
 */
import { type Fields, fields, isRecord } from '../../common'
import {
  TIMELINE_FPS,
  TIMELINE_ID,
  TIMELINE_MAX_HEIGHT,
  TIMELINE_MAX_SECONDS,
  TIMELINE_MAX_TEXT_CLIPS,
  TIMELINE_MAX_TRACKS,
  TIMELINE_MAX_WIDTH,
  TIMELINE_QUALITIES,
  TIMELINE_VERSIONS,
  type Timeline,
  type TrackKind,
} from '../document'
import { secondsOf } from '../frames'
import { isMediaPath } from '../media-path'
import { KEYS, V2_KEYS } from './allowed-keys'
import { checkClip, type PlacedClip } from './check-clip'
import { checkNeighbours } from './check-neighbours'
import type { TimelineCheck, TimelineSources, TimelineSpan } from './check-result'
import { inside, type Place, Report } from './report'

const MEDIA_MAX = 100
const CLIPS_MAX = 300
const MARKERS_MAX = 200
const NOTE_MAX = 200
/**
 * Letters and digits of any script are allowed, but no slash and no leading dot. Two dots in a row
 * would still match, so checkMediaEntry tests for them separately.
 */
const GRAPH_NAME = /^(?!\.)[\p{L}\p{N}_\-. ]{1,80}$/u
const TRACK_KINDS: readonly unknown[] = ['video', 'audio', 'text'] satisfies TrackKind[]
/**
 * With an empty path, inside() returns the bare key, such as "fps", without a leading dot.
 */
const TOP: Place = { where: '' }

/** Validates a timeline. `sources` describes its media files; without it they are not checked. */
export const checkTimeline = (
  raw: unknown,
  { sources }: { sources?: TimelineSources } = {},
): TimelineCheck => {
  if (!isRecord(raw)) {
    const message = '타임라인은 JSON 객체여야 해요'
    return {
      errors: [{ where: '', message }],
      warnings: [],
      timeline: null,
      spans: [],
      frames: 0,
      seconds: 0,
    }
  }
  // Only an exact match counts: 23.98 leaves fps undefined. The other checks still run, but tests
  // that need frames are skipped.
  const fps = TIMELINE_FPS.find((rate) => rate === raw.fps)
  const report = new Report(fps, raw.version, fields(raw.media), sources)
  checkHead(report, raw)
  checkMediaList(report, raw.media)
  const spans = checkTracks(report, raw.tracks)
  checkMarkers(report, raw.markers)
  // Since ends are exclusive, the largest one is the film's length: spans ending at 60 and 120
  // give 120 frames, or 4 seconds at 30 fps.
  const frames = spans.reduce((longest, { end }) => Math.max(longest, end), 0)
  const { errors, warnings } = report
  // Clips that fail their checks may have no span, so an empty film is mentioned only when no
  // error could explain it.
  if (errors.length === 0 && frames === 0)
    report.warn(inside(TOP, 'tracks'), '클립이 없어요 · 내보낼 것이 없어요')
  return {
    errors,
    warnings,
    timeline: errors.length === 0 ? (raw as unknown as Timeline) : null,
    spans,
    frames,
    seconds: fps ? secondsOf(frames, fps) : 0,
  }
}

const checkHead = (report: Report, raw: Fields): void => {
  report.checkKeys(TOP, raw, KEYS.timeline)
  if (!TIMELINE_VERSIONS.some((version) => version === raw.version))
    report.error(inside(TOP, 'version'), `version은 ${TIMELINE_VERSIONS.join('이나 ')}여야 해요`)
  // The newer keys are also in the list of allowed keys, so a version 1 document gets the advice
  // to change its version instead of an unknown key error.
  report.newerKeys(TOP, raw, V2_KEYS.timeline)
  if (!report.fps) report.error(inside(TOP, 'fps'), `fps는 ${TIMELINE_FPS.join(', ')} 중 하나여야 해요`)
  for (const [key, max] of [
    ['width', TIMELINE_MAX_WIDTH],
    ['height', TIMELINE_MAX_HEIGHT],
  ] as const) {
    const side = raw[key]
    // The remainder test also turns away fractions and NaN: 1080.5 % 2 is 0.5, and NaN never
    // equals 0.
    if (typeof side !== 'number' || side < 16 || side > max || side % 2 !== 0)
      report.error(inside(TOP, key), `${key}는 16–${max} 사이 짝수 정수여야 해요`)
  }
  if (raw.export === undefined) return
  const where = inside(TOP, 'export')
  if (!isRecord(raw.export)) {
    report.error(where, 'export는 { quality } 객체여야 해요')
    return
  }
  report.checkKeys(where, raw.export, KEYS.export)
  const { quality } = raw.export
  if (quality !== undefined && !TIMELINE_QUALITIES.some((known) => known === quality))
    report.error(inside(where, 'quality'), `quality는 ${TIMELINE_QUALITIES.join(', ')} 중 하나여야 해요`)
}

const checkMediaList = (report: Report, media: unknown): void => {
  const where = inside(TOP, 'media')
  if (!isRecord(media)) {
    report.error(where, 'media는 { 이름: { graph, node } | { file } } 객체여야 해요')
    return
  }
  const entries = Object.entries(media)
  if (entries.length > MEDIA_MAX) report.error(where, `media는 ${MEDIA_MAX}개까지예요`)
  for (const [name, entry] of entries) checkMediaEntry(report, inside(where, name), name, entry)
}

const checkMediaEntry = (report: Report, place: Place, name: string, entry: unknown): void => {
  if (!TIMELINE_ID.test(name)) report.error(place, 'media 이름은 영문·숫자·_·- 40자까지예요')
  if (!isRecord(entry)) {
    report.error(place, 'media 항목은 { graph, node } 또는 { file }이어야 해요')
    return
  }
  const keys = Object.keys(entry)
  const { graph, node, file } = entry
  // The key set must match exactly, so an entry with graph, node and file falls through to the
  // last branch, which lists the keys it received.
  if (keys.length === 2 && keys.includes('graph') && keys.includes('node')) {
    if (typeof graph !== 'string' || !GRAPH_NAME.test(graph) || graph.includes('..'))
      report.error(inside(place, 'graph'), 'graph는 그래프 이름이어야 해요(경로 없이)')
    if (typeof node !== 'string' || !TIMELINE_ID.test(node))
      report.error(inside(place, 'node'), 'node는 그래프의 노드 id여야 해요')
  } else if (keys.length === 1 && keys[0] === 'file') {
    if (!isMediaPath(file))
      report.error(
        inside(place, 'file'),
        'file은 이 대화 폴더 안의 상대 경로여야 해요 · 절대 경로, .., \\, :, 숨김 폴더는 안 되고 영상·소리·이미지 파일이어야 해요',
      )
  } else {
    report.error(
      place,
      `media 항목은 { graph, node } 또는 { file }이어야 해요 · 받은 키: ${keys.join(', ') || '없음'}`,
    )
  }
}

const checkTracks = (report: Report, tracks: unknown): TimelineSpan[] => {
  const where = inside(TOP, 'tracks')
  if (!Array.isArray(tracks)) {
    report.error(where, 'tracks는 배열이어야 해요')
    return []
  }
  if (tracks.length > TIMELINE_MAX_TRACKS) report.error(where, `트랙은 ${TIMELINE_MAX_TRACKS}개까지예요`)
  // The index in each path is the track's position in the document, and the spans of all tracks
  // end up in one flat list.
  return tracks.flatMap((track: unknown, i) => checkTrack(report, `tracks[${i}]`, track))
}

const checkTrack = (report: Report, where: string, track: unknown): TimelineSpan[] => {
  if (!isRecord(track)) {
    report.error({ where }, '트랙은 { id, kind, clips } 객체여야 해요')
    return []
  }
  const { id, clips } = track
  // The track id is attached only when it is a non-empty string, so that issues never carry an
  // unusable one.
  const place: Place = { where, ...(typeof id === 'string' && id !== '' && { track: id }) }
  report.checkKeys(place, track, KEYS.track)
  report.newerKeys(place, track, V2_KEYS.track)
  report.checkId(place, id)
  // The clip limit and the clip checks both depend on the kind, so the clips are not looked at
  // without a valid one.
  if (!TRACK_KINDS.includes(track.kind)) {
    report.error(inside(place, 'kind'), 'kind는 video, audio, text 중 하나여야 해요')
    return []
  }
  const kind = track.kind as TrackKind
  if (track.subtitles !== undefined) {
    if (kind !== 'text') report.error(inside(place, 'subtitles'), 'subtitles는 text 트랙에만 쓸 수 있어요')
    else if (typeof track.subtitles !== 'boolean')
      report.error(inside(place, 'subtitles'), 'subtitles는 true나 false여야 해요')
  }
  if (!Array.isArray(clips)) {
    report.error(inside(place, 'clips'), 'clips는 배열이어야 해요')
    return []
  }
  const max = kind === 'text' ? TIMELINE_MAX_TEXT_CLIPS : CLIPS_MAX
  // Too many clips is only reported; all of them are still checked below.
  if (clips.length > max) report.error(inside(place, 'clips'), `한 ${kind} 트랙의 클립은 ${max}개까지예요`)

  const placed: PlacedClip[] = []
  // End frames of clips that were rejected but whose end is known. checkNeighbours uses them to
  // avoid blaming the next clip's dissolve for a missing neighbour.
  const faultyEnds = new Set<number>()
  clips.forEach((clip: unknown, j) => {
    const at: Place = { where: `${where}.clips[${j}]`, track: place.track }
    const clipId = fields(clip).id
    // Set before checkClip runs, so that even the errors of a rejected clip name it.
    if (typeof clipId === 'string') at.clip = clipId
    const outcome = checkClip(report, at, clip, kind)
    if (!outcome) return
    if ('placed' in outcome) placed.push(outcome.placed)
    else faultyEnds.add(outcome.faultyEnd)
  })
  // The document may list clips in any order, but checkNeighbours compares adjacent entries. Paths
  // were fixed in the loop above, so they still point to the document's positions.
  placed.sort((a, b) => a.start - b.start)
  checkNeighbours(report, place, placed, faultyEnds)
  // A track whose id is not a string is named by its path in the spans.
  const name = typeof id === 'string' ? id : where
  return placed.map((clip) => ({ id: clip.id, track: name, start: clip.start, end: clip.end }))
}

const checkMarkers = (report: Report, markers: unknown): void => {
  if (markers === undefined) return
  // Unlike an overlong list of clips, too many markers ends the check here, without a look at the
  // single markers.
  if (!Array.isArray(markers) || markers.length > MARKERS_MAX) {
    report.error(inside(TOP, 'markers'), `markers는 ${MARKERS_MAX}개까지의 배열이어야 해요`)
    return
  }
  markers.forEach((marker: unknown, i) => {
    const place: Place = { where: `markers[${i}]` }
    if (!isRecord(marker)) {
      report.error(place, '표시는 { at, note } 객체여야 해요')
      return
    }
    report.checkKeys(place, marker, KEYS.marker)
    report.checkNumber(place, marker, 'at', 0, TIMELINE_MAX_SECONDS, true)
    const { note } = marker
    if (note !== undefined && (typeof note !== 'string' || note.length > NOTE_MAX))
      report.error(inside(place, 'note'), `note는 ${NOTE_MAX}자까지의 글이어야 해요`)
  })
}
