import type { Fields } from '@pelmoria/contract'

/** An allowed file change that takes longer counts as hanging. */
const FILE_CHANGE_STALL_MS = 90_000

/** Detects file changes of a Codex child that stall, or that were made without an approval request. */
export class FileChangeWatch {
  private readonly asked = new Set<unknown>()
  private readonly running = new Map<unknown, NodeJS.Timeout>()

  constructor(private readonly onStall: () => void) {}

  /** Called when Codex asks for the approval of a file change. */
  markAsked(itemId: unknown): void {
    this.asked.add(itemId)
  }

  startStallTimer(itemId: unknown): void {
    clearTimeout(this.running.get(itemId))
    this.running.set(itemId, setTimeout(this.onStall, FILE_CHANGE_STALL_MS))
  }

  /** Stops the timer of an ended change. Returns whether the change was made without an approval request. */
  endedUnasked({ id, status }: Fields): boolean {
    clearTimeout(this.running.get(id))
    this.running.delete(id)
    return typeof id === 'string' && !this.asked.has(id) && status !== 'declined' && status !== 'failed'
  }

  stop(): void {
    for (const timer of this.running.values()) clearTimeout(timer)
    this.running.clear()
  }
}
