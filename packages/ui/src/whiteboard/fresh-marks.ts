import { pageKey } from '../design/frame'
import { PageStore } from '../kit'
import { type BoardFile, parseBoard, unreadable } from './board-file'
import { boardChanges } from './board-ops'

export const markOf = (file: string, id: string) => `${file}\n${id}`

/** Marks the notes and groups that someone else has changed since the person last touched them. */
export class FreshMarks extends PageStore<{ marks: ReadonlySet<string> }> {
  private readonly ownHashes = new Set<string>()
  private readonly lastSeen = new Map<string, { board: BoardFile; updatedAt: number }>()

  constructor() {
    super({ marks: new Set() })
  }

  /** Records a text that the person's own edit produced, so that its changes are not marked. */
  addOwn(text: string): void {
    this.ownHashes.add(pageKey(text))
  }

  /** Whether the person's own edit produced this text. */
  isOwn(text: string): boolean {
    return this.ownHashes.has(pageKey(text))
  }

  /**
   * Marks what someone else changed since the last version. Ignores an older version; a file without a time is never
   * older.
   */
  record(file: { name: string; text: string; updatedAt?: number }): void {
    const before = this.lastSeen.get(file.name)
    const { name, text, updatedAt = before?.updatedAt ?? 0 } = file
    const board = parseBoard(text)
    if (unreadable(board) || (before && updatedAt < before.updatedAt)) return
    this.lastSeen.set(name, { board, updatedAt })
    const changed = this.isOwn(text) ? [] : [...boardChanges(before?.board, board)]
    if (changed.length > 0)
      this.set({ marks: new Set([...this.state.marks, ...changed.map((id) => markOf(name, id))]) })
  }

  unmark = (file: string, id: string): void => {
    if (!this.state.marks.has(markOf(file, id))) return
    const marks = new Set(this.state.marks)
    marks.delete(markOf(file, id))
    this.set({ marks })
  }
}
