import { PageStore } from '../../kit'
import type { SheetFile } from '../file/sheet-file'
import { sheetChanges } from '../file/tab-queries'

const NONE: ReadonlySet<string> = new Set()

/** The cells of each file that somebody else changed since the person last pressed them. */
export class FreshMarks extends PageStore<{ marks: ReadonlyMap<string, ReadonlySet<string>> }> {
  private readonly seen = new Map<string, { sheet: SheetFile; updatedAt: number }>()
  /** The text that is being saved. Its changes get no marks. The file list may contain it before the save returns. */
  private ownText: string | undefined

  constructor() {
    super({ marks: new Map() })
  }

  /** The `cellKey`s of the file's marked cells. */
  of(name: string): ReadonlySet<string> {
    return this.state.marks.get(name) ?? NONE
  }

  setOwnText(text: string | undefined): void {
    this.ownText = text
  }

  /** Records a version of a file, from the list, a save or a conflict. A conflict's version has no known time. */
  record(name: string, text: string, sheet: SheetFile, updatedAt?: number): void {
    const last = this.seen.get(name)
    // The list may be older than the last save.
    if (last && updatedAt !== undefined && updatedAt < last.updatedAt) return
    this.seen.set(name, { sheet, updatedAt: updatedAt ?? last?.updatedAt ?? 0 })
    if (text === this.ownText || sheet === last?.sheet) return
    const changed = sheetChanges(last?.sheet, sheet)
    if (changed.size > 0) this.setMarks(name, [...this.of(name), ...changed])
  }

  clear(name: string, key: string): void {
    const marks = this.of(name)
    if (marks.has(key))
      this.setMarks(
        name,
        [...marks].filter((other) => other !== key),
      )
  }

  private setMarks(name: string, keys: string[]): void {
    this.set({ marks: new Map(this.state.marks).set(name, new Set(keys)) })
  }
}
