import type { SecretScanner } from './secret-scanner'

/** Hides values in a text that arrives in chunks. It holds back whatever could be the start of a value. */
export class StreamRedactor {
  private held = ''
  /** How much of `held` a marker stands for already. It is kept, since another form may begin in it. */
  private masked = 0
  private markers = 0

  constructor(private readonly scanner: SecretScanner) {}

  /** How many markers were written so far. */
  get redacted(): number {
    return this.markers
  }

  /** Returns the text that can be passed on now. */
  push(chunk: string): string {
    const all = this.held + chunk
    return this.release(all, Math.max(0, all.length - Math.max(0, this.scanner.longest - 1)))
  }

  /** Returns the rest. */
  end(): string {
    return this.release(this.held, this.held.length)
  }

  /** Every form that starts before `safe` has arrived whole. */
  private release(all: string, safe: number): string {
    const from = this.masked
    const matches = (safe === 0 ? [] : this.scanner.matches(all))
      .filter(({ start, end }) => start < safe && end > from)
      .map(({ start, end, found }) => ({ start: Math.max(0, start - from), end: end - from, found }))
    const cut = Math.max(safe, from + (matches.at(-1)?.end ?? 0))
    const { text, n } = this.scanner.replace(all.slice(from, cut), matches)
    this.held = all.slice(safe)
    this.masked = cut - safe
    this.markers += n
    return text
  }
}
