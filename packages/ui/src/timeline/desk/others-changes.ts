import type { Timeline } from '@pelmoria/contract'
import { changedClips } from '../edit/read-timeline'

/** A change by someone else, such as an agent. */
export interface OthersChange {
  clips: number
  /** The version before the change, while it can be undone. */
  before?: Timeline
}

/** Detects changes of the file by someone else. */
export class OthersChanges {
  /** The last recorded version. Of a file with errors, only the valid parts. */
  private seen: { timeline: Timeline; json: string } | undefined
  /** An agent writes many times in a turn. One undo reverts all of it. */
  private inSeries = false

  /** Lets the next change by someone else be undone separately. */
  endSeries(): void {
    this.inSeries = false
  }

  /** Records the file's current version, and returns the one before it. */
  record(timeline: Timeline): { before?: Timeline; isNew: boolean } {
    const before = this.seen
    const json = JSON.stringify(timeline)
    const isNew = json !== before?.json
    if (isNew) this.seen = { timeline, json }
    return { before: before?.timeline, isNew }
  }

  /**
   * Returns two things: `aiChange`, the change to show, which continues `last` while an agent keeps writing, and `lit`,
   * the clips that differ between `before` and `now`.
   */
  add(
    before: Timeline,
    now: Timeline,
    last: OthersChange | undefined,
  ): { aiChange: OthersChange | undefined; lit: Set<string> } | undefined {
    const { changed, removed } = changedClips(before, now)
    if (changed.length + removed === 0) return undefined
    const first = (this.inSeries && last?.before) || before
    const whole = changedClips(first, now)
    const clips = whole.changed.length + whole.removed
    this.inSeries = true
    return { aiChange: clips > 0 ? { clips, before: first } : undefined, lit: new Set(changed) }
  }
}
