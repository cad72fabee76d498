import { checkTimeline, serializeTimeline, type Timeline, type TimelineCheck } from '@pelmoria/contract'
import { type ReadTimeline, readTimeline } from '../edit/read-timeline'

/** The text and the problems of each version of a timeline. */
export class KnownVersions {
  private readonly checks = new WeakMap<Timeline, TimelineCheck>()
  /**
   * The original text of each faulty version. What is shown of it lacks parts, so this text is written back instead.
   */
  private readonly faulty = new WeakMap<Timeline, string>()
  /** What was written here and a listing may still return, the oldest first. */
  private own: { timeline: Timeline; text: string }[] = []

  /** Returns the same object for the version that was written last, so that nothing of it is drawn again. */
  read(text: string): ReadTimeline {
    const written = this.own.at(-1)
    if (written?.text === text) {
      const { timeline } = written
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
    this.own.push({ timeline, text })
    return text
  }

  /** Whether the text was written here. Forgets the older ones, which no listing returns any more. */
  isOwn(text: string): boolean {
    const at = this.own.findLastIndex((version) => version.text === text)
    this.own.splice(0, at)
    return at >= 0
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
