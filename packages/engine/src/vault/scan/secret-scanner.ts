import type { SecretValue } from '@pelmoria/contract'
import { Bucket } from './bucket'
import { formsOf, MIN_FORM } from './secret-forms'

export type Found = Pick<SecretValue, 'name' | 'field'>

export interface Match {
  start: number
  /** Exclusive. */
  end: number
  found: Found
}

interface Redacted {
  text: string
  /** How many markers were written. */
  n: number
}

/** Finds the vault's values in a text, plain or encoded. */
export class SecretScanner {
  /** The length of the longest form. */
  readonly longest: number
  /** The first characters of all forms. One pass over them tells which lengths are worth a pass of their own. */
  private readonly heads = new Bucket<Set<Bucket<Found>>>(MIN_FORM)

  constructor(values: readonly SecretValue[]) {
    const buckets = new Map<number, Bucket<Found>>()
    for (const value of values) {
      const found = { name: value.name, field: value.field }
      for (const form of formsOf(value)) {
        const bucket = buckets.get(form.length) ?? new Bucket<Found>(form.length)
        buckets.set(form.length, bucket)
        bucket.add(form, found)
        this.heads.add(form.slice(0, MIN_FORM), new Set()).add(bucket)
      }
    }
    this.longest = Math.max(0, ...buckets.keys())
  }

  get empty(): boolean {
    return this.longest === 0
  }

  /** The leftmost of the longest forms that occur. */
  find(text: string): Found | null {
    let first: Found | null = null
    for (const bucket of this.bucketsFor(text)) {
      bucket.scan(text, (_, found) => {
        first = found
        return true
      })
      if (first) break
    }
    return first
  }

  /** All matches in the order of the text. Of two that overlap the longer one wins, then the left one. */
  matches(text: string): Match[] {
    const buckets = this.bucketsFor(text)
    if (buckets.length === 0) return []
    const matches: Match[] = []
    const taken = new Uint8Array(text.length)
    for (const bucket of buckets) {
      bucket.scan(text, (start, found) => {
        const end = start + bucket.len
        // No earlier match is shorter, so one that overlaps covers an end of this one.
        if (taken[start] || taken[end - 1]) return
        taken.fill(1, start, end)
        matches.push({ start, end, found })
      })
    }
    return matches.sort((a, b) => a.start - b.start)
  }

  redact(text: string): Redacted {
    return this.replace(text, this.matches(text))
  }

  /** Adjacent pieces of one value, such as the chunks of a file, share one marker. */
  replace(text: string, matches: readonly Match[]): Redacted {
    const result = { text: '', n: 0 }
    let previous: Match | undefined
    for (const match of matches) {
      const marker = markerOf(match.found)
      if (previous?.end !== match.start || markerOf(previous.found) !== marker) {
        result.text += text.slice(previous?.end ?? 0, match.start) + marker
        result.n++
      }
      previous = match
    }
    result.text += text.slice(previous?.end ?? 0)
    return result
  }

  /** The buckets that can have a match in the text, longest first. */
  private bucketsFor(text: string): Bucket<Found>[] {
    if (this.empty) return []
    const groups = new Set<Set<Bucket<Found>>>()
    this.heads.scan(text, (_, group) => groups.add(group))
    return [...new Set([...groups].flatMap((group) => [...group]))].sort((a, b) => b.len - a.len)
  }
}

const markerOf = ({ name, field }: Found): string => `[비밀:${name}.${field}]`
