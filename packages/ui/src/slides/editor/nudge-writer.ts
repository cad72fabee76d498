import type { DesignEdit, DesignFrame, SelectionItem } from '@pelmoria/contract'
import { moveEdits } from '../props'

export const NUDGE_SETTLE_MS = 450

interface Nudge {
  /** The version and the selection at the first key. */
  page: DesignFrame
  items: readonly SelectionItem[]
  dx: number
  dy: number
  timer: ReturnType<typeof setTimeout>
}

/**
 * Saves changes of a slide's elements in order. Presses of arrow keys are combined into one move, saved after a
 * pause.
 */
export class NudgeWriter {
  private pending: Nudge | undefined
  private running: Promise<void> | undefined

  constructor(private readonly send: (page: DesignFrame, edits: DesignEdit[]) => Promise<unknown>) {}

  get hasPendingMove(): boolean {
    return this.pending !== undefined
  }

  get isWriting(): boolean {
    return this.running !== undefined
  }

  nudge(page: DesignFrame, items: readonly SelectionItem[], dx: number, dy: number): void {
    const before = this.takePending() ?? { page, items, dx: 0, dy: 0 }
    const timer = setTimeout(this.flush, NUDGE_SETTLE_MS)
    this.pending = { ...before, dx: before.dx + dx, dy: before.dy + dy, timer }
  }

  /** Writes a pending move now, and waits for whatever is being written. */
  readonly flush = async (): Promise<void> => {
    const nudge = this.takePending()
    if (nudge) this.startWriting(nudge.page, moveEdits(nudge.items, nudge.dx, nudge.dy))
    await this.running
  }

  /** Writes the edits together with a pending move, which would cause a conflict if written later. */
  readonly write = (page: DesignFrame, edits: DesignEdit[]): void => {
    if (edits.length === 0) return
    // Element offsets differ between versions, so a pending move of another version is written first.
    if (this.pending && this.pending.page.updatedAt !== page.updatedAt) this.flush()
    const nudge = this.takePending()
    const movedAnyway = new Set(edits.filter(({ edit }) => 'move' in edit).map(({ at }) => at))
    const moves = nudge ? moveEdits(nudge.items, nudge.dx, nudge.dy) : []
    this.startWriting(page, [...moves.filter(({ at }) => !movedAnyway.has(at)), ...edits])
  }

  private takePending(): Nudge | undefined {
    const { pending } = this
    clearTimeout(pending?.timer)
    this.pending = undefined
    return pending
  }

  private startWriting(page: DesignFrame, edits: DesignEdit[]) {
    if (edits.length === 0) return
    const run = Promise.allSettled([this.running, this.send(page, edits)]).then(() => {
      if (this.running === run) this.running = undefined
    })
    this.running = run
  }
}
