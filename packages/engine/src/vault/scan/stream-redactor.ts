import type { SecretScanner } from './secret-scanner'

/** Hides secrets in a text that arrives in chunks. Holds back text that could be the start of a secret. */
export class StreamRedactor {
  private held = ''
  /**
   * How many characters at the start of `held` have already been passed on as a marker. They are still searched, since
   * another match may begin in them.
   */
  private masked = 0
  private markers = 0

  constructor(private readonly scanner: SecretScanner) {}

  /** The number of hidden values so far. */
  get redacted(): number {
    return this.markers
  }

  /**
   * Returns the text that can be passed on now. The end is held back, since a secret may continue in the next chunk.
   */
  push(chunk: string): string {
    const all = this.held + chunk
    return this.release(all, Math.max(0, all.length - Math.max(0, this.scanner.longest - 1)))
  }

  /** Returns the rest of the text. */
  end(): string {
    return this.release(this.held, this.held.length)
  }

  /** Returns the text up to `safe`, redacted. Secrets that start before `safe` have arrived completely. */
  private release(all: string, safe: number): string {
    // The marker for the first `masked` characters was passed on earlier, so leave them out of the text and of the
    // matches.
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
