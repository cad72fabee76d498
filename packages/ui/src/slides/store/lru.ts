/** A map that drops its least recently used entries while their weights add up to more than its capacity. */
export class Lru<Value> {
  /** From least to most recently used. */
  private readonly entries = new Map<string, { value: Value; weight: number }>()
  private total = 0

  constructor(private readonly cap: number) {}

  has(key: string): boolean {
    return this.entries.has(key)
  }

  /** Reads without counting as a use. */
  peek(key: string): Value | undefined {
    return this.entries.get(key)?.value
  }

  get(key: string): Value | undefined {
    const entry = this.entries.get(key)
    if (!entry) return undefined
    this.entries.delete(key)
    this.entries.set(key, entry)
    return entry.value
  }

  /** The new entry and the keys that `keep` accepts stay, even above the capacity. */
  set(key: string, value: Value, weight: number, keep?: (key: string) => boolean): void {
    this.remove(key)
    this.entries.set(key, { value, weight })
    this.total += weight
    for (const other of this.entries.keys()) {
      if (this.total <= this.cap) break
      if (other !== key && !keep?.(other)) this.remove(other)
    }
  }

  private remove(key: string) {
    this.total -= this.entries.get(key)?.weight ?? 0
    this.entries.delete(key)
  }
}
