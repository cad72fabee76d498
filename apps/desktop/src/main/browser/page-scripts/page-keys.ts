import { keyLikeWords } from './key-words'

const MAX_KEYS = 200

/** The words in one conversation's pages that look like secret keys. The agent gets a label in place of each word. */
export class PageKeys {
  /** The hidden words, each with its label and the sites that showed it. Oldest first. */
  private readonly byValue = new Map<string, { label: string; seenAt: Set<string> }>()
  private lastNumber = 0

  /**
   * Replaces each word that looks like a key. Without an origin the word gets no label, since nobody could tell which
   * site it came from.
   */
  hide(text: string, origin: string | null): string {
    let hidden = ''
    let restStart = 0
    for (const { word, index } of keyLikeWords(text)) {
      hidden +=
        text.slice(restStart, index) + (origin ? `[hidden key ${this.label(word, origin)}]` : '[hidden key]')
      restStart = index + word.length
    }
    return hidden + text.slice(restStart)
  }

  /** Looks up "k1", "hidden key k1" or "[hidden key k1]". */
  value(handle: string): { value: string; origins: string[] } | null {
    const wanted = handle.trim().replace(/^\[?hidden key\s+|\]$/g, '')
    for (const [value, { label, seenAt }] of this.byValue) {
      if (label === wanted) return { value, origins: [...seenAt] }
    }
    return null
  }

  /** Returns the label of a word. A new word gets the next one. */
  private label(word: string, origin: string): string {
    const entry = this.byValue.get(word) ?? { label: `k${++this.lastNumber}`, seenAt: new Set<string>() }
    entry.seenAt.add(origin)
    this.byValue.set(word, entry)
    const [oldest = ''] = this.byValue.keys()
    if (this.byValue.size > MAX_KEYS) this.byValue.delete(oldest)
    return entry.label
  }
}
