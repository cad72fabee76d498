import {
  checkTimeline,
  type DrawnClip,
  fields,
  records,
  type Timeline,
  type TimelineCheck,
  type TimelineIssue,
  timelineDrawn,
} from '@pelmoria/contract'
import { type MediaFinder, type MediaMap, resolveMedia, sourcesOf } from './media/resolve-media'
import { readTimeline } from './read-timeline'
import { TIMELINE_COPY } from './texts'

/** A timeline with the data about its media. */
export interface PreparedTimeline {
  name: string
  check: TimelineCheck
  media: MediaMap
}

/** Reads and checks a timeline. Throws only when the file cannot be read; other errors are part of the check. */
export const prepare = async (
  cwd: string,
  givenName: unknown,
  finder: MediaFinder,
): Promise<PreparedTimeline> => {
  const { name, document } = readTimeline(cwd, givenName)
  const media = await resolveMedia(cwd, document, finder)
  const check = checkTimeline(document, { sources: sourcesOf(media) })
  const warnings = check.warnings.map((warning) => withReason(warning, document, media))
  return { name, check: { ...check, warnings }, media }
}

/** Adds the reason to the warning about a clip with an unusable medium. */
const withReason = (warning: TimelineIssue, document: unknown, media: MediaMap): TimelineIssue => {
  const [, track, clip] = /^tracks\[(\d+)\]\.clips\[(\d+)\]$/.exec(warning.where) ?? []
  if (clip === undefined) return warning
  const { tracks } = fields(document)
  const used = records(records(tracks)[Number(track)]?.clips)[Number(clip)]?.media
  const found = media.get(String(used))
  return found?.kind === null ? { ...warning, message: `${warning.message} · ${found.why}` } : warning
}

export interface ReadyTimeline {
  name: string
  timeline: Timeline
  check: TimelineCheck
  drawn: ReadonlyMap<string, DrawnClip>
  media: MediaMap
}

/** Returns what is needed to draw the timeline. Throws if it has errors or no clips. */
export const ready = ({ name, check, media }: PreparedTimeline): ReadyTimeline => {
  const { timeline, errors, frames } = check
  if (!timeline) throw new Error(TIMELINE_COPY.errors(errors.length))
  if (frames === 0) throw new Error(TIMELINE_COPY.empty)
  return { name, timeline, check, drawn: timelineDrawn(timeline, check), media }
}
