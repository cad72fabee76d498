import { setImmediate } from 'node:timers/promises'
import type { SecretValue } from '@pelmoria/contract'
import { Bucket, codesOf } from './bucket'
import { formsOf, MIN_FORM } from './secret-forms'

/** How long each step of building the search index may block the engine. */
const SLICE_MS = 5

type Found = Pick<SecretValue, 'name' | 'field'>

interface Match {
  start: number
  /** The position after the last character. */
  end: number
  found: Found
}

interface Redacted {
  text: string
  /** The number of hidden values. */
  n: number
}

type FormBucket = Bucket<{ form: string; found: Found }>

/**
 * Finds the vault's values in a text, plain or encoded. Its search index takes up to a second to build for a large
 * file. `prepare` and `whenSearchable` build it in short steps; a search before the end builds the rest at once.
 */
export class SecretScanner {
  /**
   * For each length, the bucket with the forms of that length, in an array that `heads` reuses: a new array for each
   * form would cost much garbage collection.
   */
  private readonly buckets = new Map<number, readonly [FormBucket]>()
  /**
   * Maps the first characters of the forms to the buckets, so that one pass over a text tells which buckets to search.
   */
  private readonly heads = new Bucket<FormBucket>(MIN_FORM)
  private steps = this.build()
  private preparation?: Promise<void>
  private longestForm = 0

  constructor(readonly values: readonly SecretValue[]) {}

  async prepare(signal?: AbortSignal): Promise<void> {
    do await setImmediate()
    while (!signal?.aborted && !this.buildFor(SLICE_MS))
  }

  /** Null if a search can start now. Otherwise resolves when it can. */
  whenSearchable(): Promise<void> | null {
    if (this.buildFor(SLICE_MS)) return null
    if (!this.preparation) {
      this.preparation = this.prepare()
      this.preparation.catch(() => {
        this.preparation = undefined
      })
    }
    return this.preparation
  }

  /** The length of the longest form, plain or encoded, of any value. */
  get longest(): number {
    this.buildFor(Number.POSITIVE_INFINITY)
    return this.longestForm
  }

  get empty(): boolean {
    return this.longest === 0
  }

  /** The first occurrence of the longest form that the text contains. */
  find(text: string): Found | null {
    let first: Found | null = null
    this.scan(text, ({ found }) => {
      first = found
      return true
    })
    return first
  }

  /**
   * All matches, in the order of the text. If two values overlap, the longer form wins, then the left one. Forms of the
   * same value that touch or overlap, such as the lines of a file, become one match.
   */
  matches(text: string): Match[] {
    const pieces: Match[] = []
    /** For each character, the number of the piece that covers it; 0 for none. */
    const taken = new Uint32Array(text.length)
    const foundAt = (at: number) => pieces[(taken[at] ?? 0) - 1]?.found
    this.scan(text, ({ start, end, found }) => {
      // The scan finds longer forms first, so an earlier match that overlaps this one covers its start or its end.
      if ([start, end - 1].some((at) => taken[at] && foundAt(at) !== found)) return false
      // What still overlaps belongs to the same value. Keep only the part that is not covered yet.
      while (start < end && taken[start]) start++
      while (start < end && taken[end - 1]) end--
      if (start < end) taken.fill(pieces.push({ start, end, found }), start, end)
      return false
    })
    return joinAdjacent(pieces.sort((a, b) => a.start - b.start))
  }

  redact(text: string): Redacted {
    return this.replace(text, this.matches(text))
  }

  replace(text: string, matches: readonly Match[]): Redacted {
    let masked = ''
    let from = 0
    for (const { start, end, found } of matches) {
      masked += text.slice(from, start) + markerOf(found)
      from = end
    }
    return { text: masked + text.slice(from), n: matches.length }
  }

  /** Builds for at most `ms`. Returns whether the scanner is complete. */
  private buildFor(ms: number): boolean {
    const until = performance.now() + ms
    try {
      while (!this.steps.next().done) if (performance.now() > until) return false
      return true
    } catch (error) {
      this.steps = this.build() // a large file could not be read; the next search tries again
      throw error
    }
  }

  /** Adds one form of a secret with each step, so that `buildFor` can stop in between. */
  private *build(): Generator<void> {
    for (const value of this.values) {
      const found = { name: value.name, field: value.field }
      for (const form of formsOf(value)) {
        const bucketList = this.buckets.get(form.length) ?? ([new Bucket(form.length)] as const)
        const [bucket] = bucketList
        this.buckets.set(form.length, bucketList)
        bucket.add(form, { form, found }, (known) => known.form === form)
        this.heads.add(form, bucket, (known) => known === bucket, bucketList)
        this.longestForm = Math.max(this.longestForm, form.length)
        yield
      }
    }
  }

  /** Calls `visit` for every occurrence, the longest forms first and then from left to right, until it returns true. */
  private scan(text: string, visit: (match: Match) => boolean): void {
    if (this.empty) return
    const codes = codesOf(text)
    const candidates = new Set<readonly FormBucket[]>()
    this.heads.scan(codes, (_, buckets) => {
      candidates.add(buckets)
      return false
    })
    let done = false
    for (const bucket of [...new Set([...candidates].flat())].sort((a, b) => b.len - a.len)) {
      bucket.scan(codes, (start, entries) => {
        const entry = entries.find(({ form }) => text.startsWith(form, start))
        done = !!entry && visit({ start, end: start + bucket.len, found: entry.found })
        return done
      })
      if (done) return
    }
  }
}

const joinAdjacent = (pieces: readonly Match[]): Match[] => {
  const matches: Match[] = []
  for (const piece of pieces) {
    const last = matches.at(-1)
    if (last?.end === piece.start && last.found === piece.found) last.end = piece.end
    else matches.push(piece)
  }
  return matches
}

const markerOf = ({ name, field }: Found): string => `[비밀:${name}.${field}]`
