/*
 * Turns the results of the timeline service into the plain text that an agent reads, and holds the
 * descriptions of the tools and their fields. The reports are put together from small line makers;
 * those for optional parts return an array that is empty when there is nothing to say, so it can
 * be spread without a check. The functions are pure: they read no files and keep no state. Whether
 * a text goes out as an error is decided by the caller.
 */
import type { ExportView, SkippedCue, TimelineIssue, TimelineMethods } from '@pelmoria/contract'
import type { TimelineService } from '../../timeline'

/**
 * The limits in these descriptions are plain text. A limit that changes elsewhere has to be
 * changed here by hand.
 */
export const TIMELINE_TOOL_TEXTS = {
  check:
    'Check a timeline file (.pelmoria/timelines/{name}.json) against its media on this PC: errors and warnings with track and clip ids, each media’s kind and length, each clip’s frames, the whole length. Call it after every edit of the file.',
  frames:
    'Still frames of a timeline at these times, drawn by the same ffmpeg graph as the export — look at them to check an edit. At most 8 times.',
  export:
    'Export a timeline to MP4 (H.264 + AAC) into .pelmoria/timelines/exports/{name}-{n}.mp4 with this PC’s ffmpeg (free). Exporting the same timeline again cancels a running export of it and starts over.',
  srt: 'Read an .srt subtitle file of this conversation’s folder (UTF-8, UTF-16 or CP949; at most 1 MB and 2000 cues) into a new subtitle track (S{n}, subtitles: true) on top of a timeline without errors, its times on the timeline’s frame grid; the file becomes version 2. Cues that do not fit are skipped and listed. Written only if the timeline did not change since it was read.',
}

export const TIMELINE_FIELD_TEXTS = {
  name: 'The timeline file name, with or without .json',
  at: 'Times in seconds (1–8)',
  width: 'Frame width in px (default 640, at most 1280)',
  wait: 'Wait up to this long for the export to finish (0–600)',
  file: 'The .srt path relative to the conversation’s folder, e.g. subs/ko.srt',
}

/**
 * Both types are derived from the signatures, so a change to a result shows up as a type error in
 * the reports below.
 */
type Checked = ReturnType<TimelineMethods['timeline.check']>
type Added = Awaited<ReturnType<TimelineService['addSubtitles']>>

const lines = (...all: readonly string[]): string => all.join('\n')

/**
 * The place is "V1/v" for a clip and "V1" for an issue that has only a track. With neither,
 * `where` takes its place.
 */
const issueLine = ({ track, clip, where, message }: TimelineIssue): string =>
  `- ${[track, clip].filter(Boolean).join('/') || where || 'file'} (${where}): ${message}`

/**
 * An empty list drops the title too, so no report ends with a bare "warnings:".
 */
const issues = (title: string, all: readonly TimelineIssue[]): string[] =>
  all.length > 0 ? [title, ...all.map(issueLine)] : []

/**
 * A null kind means that the media was not found, so nothing else is printed. An unknown length is
 * left out, and sound is mentioned only for video: one of 8 s with audio gives "video 8 s, with
 * sound".
 */
const sourceLine = ([key, { kind, seconds, audio, file }]: [string, Checked['sources'][string]]): string => {
  if (kind === null) return `- ${key}: not found`
  const length = seconds === null ? '' : ` ${seconds} s`
  const sound = kind === 'video' ? `, ${audio ? 'with' : 'no'} sound` : ''
  return `- ${key}: ${kind}${length}${sound} (${file})`
}

/**
 * The end frame of a clip is not part of it: 0–15 and 15–30 touch without sharing a frame.
 */
export const checkReport = ({ name, errors, warnings, frames, seconds, sources, spans }: Checked): string =>
  lines(
    `timeline "${name}": ${errors.length} error(s), ${warnings.length} warning(s) · ${frames} frames = ${seconds.toFixed(3)} s`,
    ...issues('errors:', errors),
    ...issues('warnings:', warnings),
    'media:',
    ...Object.entries(sources).map(sourceLine),
    'clips (frames [start, end)):',
    ...spans.map(({ track, id, start, end }) => `- ${track}/${id}: ${start}–${end}`),
  )

/**
 * Names the times in the order they were asked for, which lets the agent match them to the
 * pictures that follow.
 */
export const drawnFrames = (name: string, times: readonly number[]): string =>
  `${times.length} frame(s) of "${name}" as the export draws them, at ${times.map((time) => `${time} s`).join(', ')}:`

/** Adds the warnings. For example, a media file that was moved since the last check leaves a black gap. */
const withWarnings = (text: string, warnings: readonly TimelineIssue[]): string =>
  lines(text, ...issues('warnings:', warnings))

/**
 * Converting the rounded text back to a number drops trailing zeros: 1 gives "1 s" and 1.23456
 * gives "1.235 s".
 */
export const exported = (
  name: string,
  file: string,
  seconds: number,
  srt: string | undefined,
  warnings: readonly TimelineIssue[],
): string =>
  withWarnings(
    `Exported "${name}": ${file} (${Number(seconds.toFixed(3))} s)${srt ? `, subtitles ${srt}` : ''}. Tell the person the path.`,
    warnings,
  )

/**
 * `progress` is a fraction, so 0.256 is shown as 26%.
 */
export const exporting = ({ id, name, progress }: ExportView, warnings: readonly TimelineIssue[]): string =>
  withWarnings(
    `Export ${id} of "${name}" is running (${Math.round(progress * 100)}%). It goes on by itself and the file appears in .pelmoria/timelines/exports; calling video_timeline_export again restarts it from the start, so do that only after changing the timeline.`,
    warnings,
  )

/**
 * The default keeps "undefined" out of the text when the view has no error.
 */
export const notExported = ({ id, name, state, error = '' }: ExportView): string =>
  `Export ${id} of "${name}" ${state}: ${error}`

const skippedCue = ({ cue, line, why }: SkippedCue): string => `- cue ${cue} (line ${line}): ${why}`

export const addedSubtitles = (file: string, { name, track, cues, skipped, skippedCount }: Added): string => {
  // The list may hold fewer cues than were skipped. With 50 skipped and 20 listed, the last line
  // of the list says "… and 30 more".
  const more = skippedCount - skipped.length
  return lines(
    `Added ${cues} subtitle(s) from ${file} to "${name}" as track ${track} (subtitles: true; the file is now version 2).${skippedCount > 0 ? ` Skipped ${skippedCount}:` : ''}`,
    ...skipped.map(skippedCue),
    ...(more > 0 ? [`- … and ${more} more`] : []),
    'Read the file again before editing it; check with video_timeline_check.',
  )
}
