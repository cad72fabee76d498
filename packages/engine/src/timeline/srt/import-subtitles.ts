/*
 * Reads a timeline and a subtitle file, turns the file into cues at the timeline's frame rate, and
 * saves the timeline with a new track for them. The timeline is checked before and after the cues
 * are added, and nothing is written until both checks have passed. The reply also carries the cues
 * that were left out, so a partly usable file still succeeds.
 */
import {
  addSubtitles,
  checkTimeline,
  type SkippedCue,
  serializeTimeline,
  TIMELINE_MAX_TRACKS,
} from '@pelmoria/contract'
import { saveWork } from '../../work-files'
import { readTimeline } from '../read-timeline'
import { TIMELINE_COPY } from '../texts'
import { parseSrt } from './parse-srt'
import { readSrtFile } from './srt-files'

export interface AddedSubtitles {
  /** The timeline's name. */
  name: string
  /** The id of the new track. */
  track: string
  cues: number
  skipped: SkippedCue[]
  skippedCount: number
}

/** Adds a subtitle file to a timeline as a new track. Fails if the timeline changes meanwhile. */
export const importSubtitles = async (
  cwd: string,
  givenName: unknown,
  subtitles: unknown,
): Promise<AddedSubtitles> => {
  // `updatedAt` is the state this work is based on. Reading the subtitle file is awaited, so the
  // timeline can be saved by others before `saveWork` compares it.
  const { name, file, document, updatedAt } = readTimeline(cwd, givenName)
  const { timeline, errors } = checkTimeline(document)
  if (!timeline) throw new Error(TIMELINE_COPY.errors(errors.length))
  if (timeline.tracks.length >= TIMELINE_MAX_TRACKS) throw new Error(TIMELINE_COPY.tracksFull)
  const { cues, skipped, skippedCount } = parseSrt(await readSrtFile(cwd, subtitles), timeline.fps)
  const added = addSubtitles(timeline, cues)
  if (!added.ok) throw new Error(added.why)
  const [error, ...more] = checkTimeline(added.timeline).errors
  // The first error was taken off the list, hence the 1 added to the count.
  if (error) throw new Error(`${TIMELINE_COPY.errors(more.length + 1)} · ${error.message}`)
  const { conflict } = saveWork(cwd, 'timeline', file, serializeTimeline(added.timeline), updatedAt)
  if (conflict) throw new Error(TIMELINE_COPY.changed)
  return { name, track: added.track, cues: cues.length, skipped, skippedCount }
}
