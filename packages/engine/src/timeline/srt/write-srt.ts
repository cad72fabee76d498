import { secondsOf, type Timeline, type TimelineCheck, twoDigits } from '@pelmoria/contract'

export const srtTime = (frame: number, fps: number): string => {
  const ms = Math.round(secondsOf(frame, fps) * 1000)
  const seconds = Math.floor(ms / 1000)
  const clock = [seconds / 3600, (seconds / 60) % 60, seconds % 60].map((part) => twoDigits(Math.floor(part)))
  return `${clock.join(':')},${String(ms % 1000).padStart(3, '0')}`
}

/** The subtitle tracks as an SRT text; null when there are none. */
export const timelineSrt = ({ tracks, fps }: Timeline, { spans }: TimelineCheck): string | null => {
  const spansById = new Map(spans.map((span) => [span.id, span]))
  const cues = tracks
    .flatMap((track) => (track.kind === 'text' && track.subtitles ? track.clips : []))
    .flatMap(({ id, text }) => {
      const span = spansById.get(id)
      const lines = text.split('\n').filter((line) => line.trim() !== '')
      return span && lines.length > 0 ? [{ ...span, text: lines.join('\n') }] : []
    })
    .sort((a, b) => a.start - b.start)
  if (cues.length === 0) return null
  return cues
    .map(({ start, end, text }, i) => `${i + 1}\n${srtTime(start, fps)} --> ${srtTime(end, fps)}\n${text}\n`)
    .join('\n')
}
