import type { DesignEdit, DesignFrame, SelectionItem } from '@pelmoria/contract'
import { afterMoves, moveEdits, type SelectionChange } from '../props'

/**
 * The changes that the properties panel makes to one selection. The editor writes them one by one, each after the
 * elements have been measured again. `end` writes the rest once other elements are selected. A change that is added
 * even later, such as a number whose field was removed before it lost the focus, is written at once.
 */
export class SelectionChanges {
  /** Differs for each selection. */
  readonly id: string
  private readonly waiting: SelectionChange[] = []
  private hasEnded = false

  constructor(
    private page: DesignFrame,
    private items: readonly SelectionItem[],
    private readonly write: (page: DesignFrame, edits: DesignEdit[]) => void,
  ) {
    this.id = `${page.updatedAt}:${items.map(({ at }) => at)}`
  }

  /** Called when the same elements have been measured again, in this version of the page. */
  setMeasured(page: DesignFrame, items: readonly SelectionItem[]): void {
    this.page = page
    this.items = items
  }

  /** Must get every edit that moves elements: a later change may be made before they are measured again. */
  applyMoves(page: DesignFrame, edits: readonly DesignEdit[]): void {
    if (page.html === this.page.html) this.items = afterMoves(this.items, edits)
  }

  /** Called when the arrow keys have moved the elements. `NudgeWriter` writes that move later. */
  nudge(dx: number, dy: number): void {
    this.items = afterMoves(this.items, moveEdits(this.items, dx, dy))
  }

  add(change: SelectionChange): void {
    this.waiting.push(change)
    if (this.hasEnded) this.writeAll()
  }

  /** Writes the first change that has an effect. */
  writeNext(): void {
    let edits: DesignEdit[] = []
    while (edits.length === 0 && this.waiting.length > 0) edits = this.waiting.shift()?.(this.items) ?? []
    this.write(this.page, edits)
    this.applyMoves(this.page, edits)
  }

  writeAll(): void {
    while (this.waiting.length > 0) this.writeNext()
  }

  end(): void {
    this.hasEnded = true
    this.writeAll()
  }
}
