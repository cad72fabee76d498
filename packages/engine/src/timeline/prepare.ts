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
import { type FfmpegRunner, FONT_COPY, mayHaveEmoji, type Pixels } from '../image'
import {
  type MediaFinder,
  type MediaMap,
  resolveMedia,
  sourcesOf,
  type UsableMedia,
} from './media/resolve-media'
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
  pixels: () => Promise<Pick<Pixels, 'run'>>,
): Promise<PreparedTimeline> => {
  const { name, document } = readTimeline(cwd, givenName)
  const media = await resolveMedia(cwd, document, finder)
  const check = checkTimeline(document, { sources: sourcesOf(media) })
  const warnings = check.warnings.map((warning) => withReason(warning, document, media))
  warnings.push(...(await emojiWarnings(check.timeline, pixels)))
  return { name, check: { ...check, warnings }, media }
}

/** Names the emoji that no font of this PC has. The film is drawn without them. */
const emojiWarnings = async (
  timeline: Timeline | null,
  pixels: () => Promise<Pick<Pixels, 'run'>>,
): Promise<TimelineIssue[]> => {
  const clips = (timeline?.tracks ?? []).flatMap((track, i) =>
    track.kind === 'text' ? track.clips.map((clip, j) => ({ track: track.id, clip, i, j })) : [],
  )
  const texts = clips.filter(({ clip }) => mayHaveEmoji(clip.text))
  if (texts.length === 0) return []
  const { run } = await pixels()
  const missing = await run('missingEmoji', { texts: texts.map(({ clip }) => clip) }).catch(() => []) // no font at all
  return texts.flatMap(({ track, clip, i, j }, at) => {
    const emoji = missing[at] ?? []
    if (emoji.length === 0) return []
    const where = `tracks[${i}].clips[${j}].text`
    return { where, track, clip: clip.id, message: FONT_COPY.missingEmoji(emoji), emoji }
  })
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
export const ready = async (
  { name, check, media }: PreparedTimeline,
  ffmpeg: FfmpegRunner,
  signal: AbortSignal,
): Promise<ReadyTimeline> => {
  const { timeline, errors, frames } = check
  if (!timeline) throw new Error(TIMELINE_COPY.errors(errors.length))
  if (frames === 0) throw new Error(TIMELINE_COPY.empty)
  for (const name of zoomedMedia(timeline)) {
    const found = media.get(name)
    if (found?.kind === 'image' && found.transparent)
      found.transparent = !(await isOpaque(ffmpeg, found, signal))
  }
  return { name, timeline, check, drawn: timelineDrawn(timeline, check), media }
}

/** The media whose size changes. Each of their frames is scaled, and that takes twice as long with transparency. */
const zoomedMedia = ({ tracks }: Timeline): Set<string> =>
  new Set(
    tracks.flatMap((track) =>
      track.kind === 'video'
        ? track.clips.flatMap(({ keys = [], media }) =>
            keys.some(({ scale }) => scale !== undefined) ? media : [],
          )
        : [],
    ),
  )

/** Whether no pixel of a picture is transparent: most pictures with an alpha channel do not use it. */
const isOpaque = async (
  ffmpeg: FfmpegRunner,
  { format = '', path }: UsableMedia,
  signal: AbortSignal,
): Promise<boolean> => {
  const least = 'format=rgba,alphaextract,signalstats,metadata=print:key=lavfi.signalstats.YMIN'
  const args = ['-hide_banner', '-f', format, '-i', path, '-vf', least, '-frames:v', '1', '-f', 'null', '-']
  const { stderr } = await ffmpeg.run(args, { signal })
  return /\.YMIN=255\b/.test(stderr)
}
