import type { SecretValue } from '@pelmoria/contract'
import { Bucket, codesOf } from './bucket'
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

type FormBucket = Bucket<{ form: string; found: Found }>

/** Finds the vault's values in a text, plain or encoded. */
export class SecretScanner {
  /** The length of the longest form. */
  readonly longest: number
  /** The first characters of all forms. One pass over them tells which lengths are worth a pass of their own. */
  private readonly heads = new Bucket<FormBucket>(MIN_FORM)

  constructor(values: readonly SecretValue[]) {
    const buckets = new Map<number, FormBucket>()
    for (const value of values) {
      const found = { name: value.name, field: value.field }
      for (const form of formsOf(value)) {
        const bucket: FormBucket = buckets.get(form.length) ?? new Bucket(form.length)
        buckets.set(form.length, bucket)
        bucket.add(form, { form, found }, (known) => known.form === form)
        this.heads.add(form, bucket, (known) => known === bucket)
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
    this.scan(text, ({ found }) => {
      first = found
      return true
    })
    return first
  }

  /** All matches in the order of the text. Of two that overlap the longer one wins, then the left one. */
  matches(text: string): Match[] {
    const matches: Match[] = []
    const taken = new Uint8Array(text.length)
    this.scan(text, (match) => {
      // No earlier match is shorter, so one that overlaps covers an end of this one.
      if (!taken[match.start] && !taken[match.end - 1]) {
        taken.fill(1, match.start, match.end)
        matches.push(match)
      }
      return false
    })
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

  /** Reports every occurrence, the longest forms first and each length from the left, until `visit` returns true. */
  private scan(text: string, visit: (match: Match) => boolean): void {
    if (this.empty) return
    const codes = codesOf(text)
    const candidates = new Set<FormBucket[]>()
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

const markerOf = ({ name, field }: Found): string => `[비밀:${name}.${field}]`
