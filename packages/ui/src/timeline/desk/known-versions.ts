import { checkTimeline, serializeTimeline, type Timeline, type TimelineCheck } from '@pelmoria/contract'
import { type ReadTimeline, readTimeline } from '../edit/read-timeline'

/** The text and the problems of each version of a timeline. */
export class KnownVersions {
  private readonly checks = new WeakMap<Timeline, TimelineCheck>()
  /**
   * The original text of each faulty version. What is shown of it lacks parts, so this text is written back instead.
   */
  private readonly faulty = new WeakMap<Timeline, string>()
  private written: { timeline: Timeline; text: string } | undefined

  /** Returns the same object for the version that was written last, so that nothing of it is drawn again. */
  read(text: string): ReadTimeline {
    if (this.written?.text === text) {
      const { timeline } = this.written
      const check = this.checkOf(timeline)
      return { shown: timeline, check, editable: check.errors.length === 0 }
    }
    const read = readTimeline(text)
    if (read.shown) {
      this.checks.set(read.shown, read.check)
      if (!read.editable) this.faulty.set(read.shown, text)
    }
    return read
  }

  /** The text in which the version is written now. */
  write(timeline: Timeline): string {
    const text = this.faulty.get(timeline) ?? serializeTimeline(timeline)
    this.written = { timeline, text }
    return text
  }

  /** Without the media, unless `addCheck` has given a check with them. */
  checkOf(timeline: Timeline): TimelineCheck {
    return this.checks.get(timeline) ?? this.addCheck(timeline, checkTimeline(timeline))
  }

  addCheck(timeline: Timeline, check: TimelineCheck): TimelineCheck {
    this.checks.set(timeline, check)
    return check
  }
}
