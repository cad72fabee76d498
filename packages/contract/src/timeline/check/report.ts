import { type Fields, finite } from '../../common'
import { TIMELINE_ID } from '../document'
import type { TimelineIssue, TimelineSources } from './check-result'

/** A path in the document, with the ids of its track and clip. */
export type Place = Omit<TimelineIssue, 'message'>

export const inside = (place: Place, key: string): Place => ({
  ...place,
  where: place.where ? `${place.where}.${key}` : key,
})

/** Collects the problems of a document, and provides the values that every check needs. */
export class Report {
  readonly errors: TimelineIssue[] = []
  readonly warnings: TimelineIssue[] = []
  /** Where each id was first used. */
  private readonly firstUses = new Map<string, string>()

  constructor(
    /** Undefined while the document has no valid frame rate. */
    readonly fps: number | undefined,
    private readonly version: unknown,
    /** The document's media by name, and what is known about their files. */
    readonly media: Fields,
    readonly sources: TimelineSources | undefined,
  ) {}

  error(place: Place, message: string): void {
    this.errors.push({ ...place, message })
  }

  warn(place: Place, message: string): void {
    this.warnings.push({ ...place, message })
  }

  checkKeys(place: Place, record: Fields, allowed: readonly string[]): void {
    for (const key of Object.keys(record))
      if (!allowed.includes(key))
        this.error(place, `모르는 키 "${key}"예요 · 쓸 수 있는 키: ${allowed.join(', ')}`)
  }

  /** Reports keys of version 2 in a document that declares version 1. */
  newerKeys(place: Place, record: Fields, newer: readonly string[]): void {
    if (this.version !== 1) return
    for (const key of newer)
      if (Object.hasOwn(record, key))
        this.error(inside(place, key), `"${key}"는 version 2 타임라인에서만 써요 · version을 2로 바꿔 주세요`)
  }

  checkNumber(place: Place, record: Fields, key: string, min: number, max: number, required = false): void {
    const value = record[key]
    if (value === undefined) {
      if (required) this.error(inside(place, key), `${key}가 없어요`)
    } else if (!isWithin(value, min, max)) {
      this.error(inside(place, key), `${key}는 ${min}–${max} 사이 숫자여야 해요`)
    }
  }

  /** Tracks and clips must not share an id. */
  checkId(place: Place, id: unknown): void {
    const where = inside(place, 'id')
    if (typeof id !== 'string' || !TIMELINE_ID.test(id)) {
      this.error(where, 'id는 영문·숫자·_·- 40자까지예요')
      return
    }
    const first = this.firstUses.get(id)
    if (first === undefined) this.firstUses.set(id, place.where)
    else this.error(where, `id "${id}"가 ${first}에도 있어요 · id는 파일 전체에서 하나뿐이어야 해요`)
  }
}

export const isWithin = (value: unknown, min: number, max: number): value is number => {
  const number = finite(value)
  return number !== undefined && number >= min && number <= max
}
