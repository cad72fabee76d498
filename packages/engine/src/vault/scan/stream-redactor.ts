import type { Match, SecretScanner } from './secret-scanner'

/** Hides values in a text that arrives in chunks. It holds back whatever could be the start of a value. */
export class StreamRedactor {
  private held = ''
  private markers = 0

  constructor(private readonly scanner: SecretScanner) {}

  /** How many markers were written so far. */
  get redacted(): number {
    return this.markers
  }

  /** Returns the text that can be passed on now. */
  push(chunk: string): string {
    const all = this.held + chunk
    const safe = Math.max(0, all.length - Math.max(0, this.scanner.longest - 1))
    const matches = safe === 0 ? [] : this.scanner.matches(all).filter(({ start }) => start < safe)
    return this.release(all, Math.max(safe, matches.at(-1)?.end ?? 0), matches)
  }

  /** Returns the rest. */
  end(): string {
    return this.release(this.held, this.held.length, this.scanner.matches(this.held))
  }

  private release(all: string, cut: number, matches: Match[]): string {
    const { text, n } = this.scanner.replace(all.slice(0, cut), matches)
    this.held = all.slice(cut)
    this.markers += n
    return text
  }
}
