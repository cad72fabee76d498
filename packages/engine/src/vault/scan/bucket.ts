/** All arithmetic of the rolling hash wraps at 32 bits. */
const HASH_MULTIPLIER = 1000003
/** The number of maps; must be a power of two. */
const MAP_COUNT = 64

/** The hash of the text's first `length` characters. */
export const hashOf = (text: string, length = text.length): number => {
  let hash = 0
  for (let at = 0; at < length; at++) hash = (Math.imul(hash, HASH_MULTIPLIER) + text.charCodeAt(at)) | 0
  return hash
}

/** The factor of a window's first character in the hash. */
const topWeight = (len: number): number => {
  let weight = 1
  for (let at = 1; at < len; at++) weight = Math.imul(weight, HASH_MULTIPLIER)
  return weight
}

/** A text's UTF-16 code units. A loop reads them several times faster than the text itself. */
export const codesOf = (text: string): Uint16Array => {
  const { buffer, byteOffset } = Buffer.from(text, 'utf16le')
  return new Uint16Array(buffer, byteOffset, text.length)
}

/** Finds texts of one length in another text with a rolling hash. Each entry is stored under the hash of its text. */
export class Bucket<Entry> {
  private readonly top: number
  /** A Bloom filter over the low 16 bits of the hashes. It rejects almost every window without a map lookup. */
  private readonly bits = new Uint8Array(8192)
  /** Split by the low bits of the hash, since a single large map blocks the engine whenever it grows. */
  private readonly byHash: Map<number, readonly Entry[]>[] = []

  constructor(readonly len: number) {
    this.top = topWeight(len)
  }

  /**
   * Stores the entry under the hash of the text's first characters, unless the same entry is already there. If you add
   * an entry for very many texts, pass the same `onlyEntry` each time: that saves much garbage collection.
   */
  add(
    text: string,
    entry: Entry,
    isSame: (known: Entry) => boolean,
    onlyEntry: readonly Entry[] = [entry],
  ): void {
    const hash = hashOf(text, this.len)
    const part = hash & (MAP_COUNT - 1)
    this.byHash[part] ??= new Map()
    const entries = this.byHash[part].get(hash)
    if (!entries) this.byHash[part].set(hash, onlyEntry)
    else if (!entries.some(isSame)) this.byHash[part].set(hash, [...entries, entry])
    const byte = (hash & 0xffff) >>> 3
    this.bits[byte] = (this.bits[byte] ?? 0) | (1 << (hash & 7))
  }

  /**
   * Calls `visit` for each position whose text has the hash of an entry, from left to right, until it returns true.
   * Different texts can have the same hash, so `visit` must compare them.
   */
  scan(codes: Uint16Array, visit: (start: number, entries: readonly Entry[]) => boolean): void {
    const { len, top, bits, byHash } = this
    const last = codes.length - len
    if (last < 0) return
    let hash = 0
    for (let at = 0; at < len; at++) hash = (Math.imul(hash, HASH_MULTIPLIER) + (codes[at] ?? 0)) | 0
    for (let at = 0; ; at++) {
      if ((bits[(hash & 0xffff) >>> 3] ?? 0) & (1 << (hash & 7))) {
        const entries = byHash[hash & (MAP_COUNT - 1)]?.get(hash)
        if (entries && visit(at, entries)) return
      }
      if (at === last) return
      hash = (Math.imul(hash - Math.imul(codes[at] ?? 0, top), HASH_MULTIPLIER) + (codes[at + len] ?? 0)) | 0
    }
  }
}
