import { randomBytes } from 'node:crypto'

/** One of megabytes is written while it is fetched. */
export type OneTimeText = string | Iterable<string>

/** Texts that the page server gives out once, each under a path that nobody can guess. */
export class OneTimeTexts {
  private readonly texts = new Map<string, OneTimeText>()

  /** The text can be fetched while `use` runs. Whoever learns the path can do so. */
  async offer<T>(text: OneTimeText, use: (path: string) => Promise<T>): Promise<T> {
    const path = `/once/${randomBytes(32).toString('hex')}`
    this.texts.set(path, text)
    try {
      return await use(path)
    } finally {
      this.texts.delete(path)
    }
  }

  take(path: string): OneTimeText | undefined {
    const text = this.texts.get(path)
    this.texts.delete(path)
    return text
  }
}
