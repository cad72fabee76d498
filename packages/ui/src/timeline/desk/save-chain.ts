import type { Saved, WorkFile } from '@pelmoria/contract'

/**
 * When the file was written, or the message why it was not: undefined when an earlier write that it builds upon failed.
 */
export type Outcome = { updatedAt: number } | { lost: string | undefined }

/** The writes of one file: one at a time, in the order of the edits, each upon the result of the one before. */
export class SaveChain {
  private readonly save: (text: string, base: number) => Promise<Saved<{ file: WorkFile }>>
  private readonly conflict: string
  private last: Promise<Outcome> = Promise.resolve({ lost: undefined })
  private waiting = 0
  /** When the last write took place. */
  savedAt = 0
  /** Texts written here that a listing may still return, the oldest first. */
  private own: string[] = []

  /** `conflict` is the message for when someone else has written in between. */
  constructor(save: SaveChain['save'], conflict: string) {
    this.save = save
    this.conflict = conflict
  }

  /** Resolves once all writes so far have ended. */
  get ended(): Promise<unknown> {
    return this.last
  }

  /** Without `base`, it replaces the result of the write before it. */
  write(textOf: () => string, base?: number): Promise<Outcome> {
    const before = this.last
    const write = async (): Promise<Outcome> => {
      const result = await before
      await new Promise((resolve) => setTimeout(resolve)) // The screen shows the edit first.
      const text = textOf()
      this.own.push(text)
      const outcome = await this.attempt(text, base ?? ('updatedAt' in result ? result.updatedAt : undefined))
      if ('updatedAt' in outcome) this.savedAt = outcome.updatedAt
      this.waiting -= 1
      return outcome
    }
    this.waiting += 1
    this.last = write()
    return this.last
  }

  /** Whether the text was written here. Forgets the older ones, which no listing returns any more. */
  isOwn(text: string): boolean {
    const at = this.own.lastIndexOf(text)
    if (at > 0) this.own.splice(0, at)
    return at >= 0
  }

  /** Whether a file of that time includes everything written here. */
  isIn(updatedAt: number): boolean {
    return this.waiting === 0 && updatedAt >= this.savedAt
  }

  private async attempt(text: string, base: number | undefined): Promise<Outcome> {
    if (base === undefined) return { lost: undefined }
    try {
      const { file, conflict } = await this.save(text, base)
      return conflict ? { lost: this.conflict } : { updatedAt: file.updatedAt }
    } catch (error) {
      return { lost: (error as Error).message }
    }
  }
}
