import { checkTimeline, serializeTimeline, type Timeline, type TimelineCheck } from '@pelmoria/contract'
import { type ReadTimeline, readTimeline } from '../edit/read-timeline'

/** Caches the text and the problems of each version of a timeline. */
export class KnownVersions {
  private readonly checks = new WeakMap<Timeline, TimelineCheck>()
  /**
   * The original text of each version with errors. The version itself lacks parts of it, so this text is saved instead.
   */
  private readonly faulty = new WeakMap<Timeline, string>()
  /** Versions that this page has written, oldest first. A listing may still return any of them. */
  private written: { timeline: Timeline; text: string }[] = []

  /**
   * Parses a file's text. For the version written last it returns the same object, so that nothing is rendered again.
   */
  read(text: string): ReadTimeline {
    const written = this.written.at(-1)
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

  /** The text to save for a version. For one with errors it is the original text, parts of which the version lacks. */
  textOf(timeline: Timeline): string {
    return this.faulty.get(timeline) ?? serializeTimeline(timeline)
  }

  /** Returns the text to write for a version, and remembers that this page has written it. */
  recordWrite(timeline: Timeline): string {
    const text = this.textOf(timeline)
    this.written.push({ timeline, text })
    return text
  }

  /** Whether this page has written the text. Forgets the versions before it, which no listing returns any more. */
  isOwn(text: string): boolean {
    const at = this.written.findLastIndex((version) => version.text === text)
    this.written.splice(0, at)
    return at >= 0
  }

  /** The check of a version. It covers the media only if `addCheck` has stored a check that knows them. */
  checkOf(timeline: Timeline): TimelineCheck {
    return this.checks.get(timeline) ?? this.addCheck(timeline, checkTimeline(timeline))
  }

  addCheck(timeline: Timeline, check: TimelineCheck): TimelineCheck {
    this.checks.set(timeline, check)
    return check
  }
}
