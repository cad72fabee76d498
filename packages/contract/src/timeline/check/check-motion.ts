/*
 * Validates the two ways a clip can change over time: a transition at either end, and a list of
 * animation keys. Both functions add their problems to the Report they are given, and
 * checkTransition also returns the kind and the length in frames. Lengths and order are judged on
 * whole frames, so those tests are left out while the report has no frame rate.
 */
import { type Fields, finite, isRecord } from '../../common'
import { KEY_PROPS, TIMELINE_MAX_KEYS, TIMELINE_MAX_SECONDS, TIMELINE_TRANSITION_MAX } from '../document'
import { frameOf } from '../frames'
import { KEY_RANGE, KEYS, TRANSITIONS } from './allowed-keys'
import { inside, type Place, type Report } from './report'

export interface PlacedTransition {
  kind: string
  frames: number
}

/** Validates the transition on one side of a clip; returns it if it is valid. */
export const checkTransition = (
  report: Report,
  place: Place,
  clip: Fields,
  track: 'video' | 'audio' | 'text',
  side: 'transitionIn' | 'transitionOut',
): PlacedTransition | null => {
  const transition = clip[side]
  if (transition === undefined) return null
  const where = inside(place, side)
  if (!isRecord(transition)) {
    report.error(where, `${side}는 { kind, seconds } 객체여야 해요`)
    return null
  }
  // Only errors added from here on make the result null; earlier errors elsewhere in the document
  // don't matter.
  const before = report.errors.length
  report.checkKeys(where, transition, KEYS.transition)
  const kinds = TRANSITIONS[track][side]
  const kind = String(transition.kind)
  if (!kinds.includes(kind))
    report.error(inside(where, 'kind'), `${track} 트랙의 ${side}.kind는 ${kinds.join(', ')} 중 하나여야 해요`)
  // A missing or unusable value becomes 0, which the range test below reports.
  const seconds = finite(transition.seconds) ?? 0
  const frames = report.fps ? frameOf(seconds, report.fps) : 0
  if (seconds <= 0 || seconds > TIMELINE_TRANSITION_MAX)
    report.error(inside(where, 'seconds'), 'seconds는 0보다 크고 10 이하인 숫자여야 해요')
  else if (report.fps && frames < 1) report.error(inside(where, 'seconds'), '전환이 한 프레임보다 짧아요')
  return report.errors.length === before ? { kind, frames } : null
}

/** `length` is the clip's length in frames, if known. */
export const checkKeys = (
  report: Report,
  place: Place,
  clip: Fields,
  track: 'video' | 'text',
  length: number | undefined,
): void => {
  const { keys } = clip
  if (keys === undefined) return
  const where = inside(place, 'keys')
  if (!Array.isArray(keys) || keys.length === 0 || keys.length > TIMELINE_MAX_KEYS) {
    report.error(where, `keys는 1–${TIMELINE_MAX_KEYS}개의 배열이어야 해요`)
    return
  }
  const animated = new Set<string>()
  // Starting at -1 lets the first key sit on frame 0.
  let latest = -1
  keys.forEach((key: unknown, k) => {
    const at = { ...where, where: `${where.where}[${k}]` }
    if (!isRecord(key)) {
      report.error(at, '키는 { t, x?, y?, scale?, opacity? } 객체여야 해요')
      return
    }
    report.checkKeys(at, key, KEYS.key)
    report.checkNumber(at, key, 't', 0, TIMELINE_MAX_SECONDS, true)
    const props = KEY_PROPS.filter((prop) => key[prop] !== undefined)
    if (props.length === 0) report.error(at, '키에 x, y, scale, opacity 중 하나는 있어야 해요')
    for (const prop of props) report.checkNumber(at, key, prop, ...KEY_RANGE[track][prop])
    // Add them in the document's order, in which the errors below are reported.
    for (const prop of Object.keys(key)) if ((props as string[]).includes(prop)) animated.add(prop)
    const t = finite(key.t)
    if (t === undefined || !report.fps) return
    const frame = frameOf(t, report.fps)
    // At 30 fps, keys at 0 and 0.01 s both fall on frame 0, so the second is reported. A key
    // exactly on the clip's length is accepted.
    if (frame <= latest) report.error(inside(at, 't'), '키의 t는 앞 키보다 한 프레임 이상 뒤여야 해요')
    else if (length !== undefined && frame > length)
      report.error(inside(at, 't'), `t(${t})가 클립 길이보다 뒤예요`)
    // The maximum stays after a key that goes back: with frames 0, 60, 30, 45, both 30 and 45 are
    // reported.
    latest = Math.max(latest, frame)
  })
  // The set holds each property once, so a conflict gives one error however many keys use it.
  for (const prop of animated)
    if (clip[prop] !== undefined)
      report.error(inside(place, prop), `${prop}가 클립과 keys에 같이 있어요 · 한 곳에만 써 주세요`)
}
