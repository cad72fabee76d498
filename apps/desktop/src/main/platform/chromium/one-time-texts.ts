import { randomBytes } from 'node:crypto'

/** A long text can be an iterable, which is generated while it is fetched. */
export type OneTimeText = string | Iterable<string>

/** Texts that the page server serves once, each at a random path. */
export class OneTimeTexts {
  private readonly texts = new Map<string, OneTimeText>()

  /** Offers the text at a path while `use` runs. Whoever knows the path can fetch it. */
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
