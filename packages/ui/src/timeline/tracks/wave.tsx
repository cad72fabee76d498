import type { AudioClip, MediaClip } from '@pelmoria/contract'
import { memo } from 'react'
import type { Peaks } from '../media/peaks-store'
import { TL } from '../texts'

const BAR_PIXELS = 3
const BARS_MAX = 400
const BAR_SHARE = 0.7

/** The heights of a waveform's bars, from 0 to 1. */
export const waveBars = (
  { bins, perSecond }: Peaks,
  { in: from, out: to, volume = 1 }: Pick<MediaClip, 'in' | 'out' | 'volume'>,
  width: number,
): number[] => {
  const count = Math.max(1, Math.min(BARS_MAX, Math.floor(width / BAR_PIXELS)))
  return Array.from({ length: count }, (_, bar) => {
    const binAt = (part: number) => Math.floor((from + ((to - from) * part) / count) * perSecond)
    const first = binAt(bar)
    const last = Math.min(bins.length, Math.max(first + 1, binAt(bar + 1)))
    let loudest = 0
    for (let bin = first; bin < last; bin += 1) loudest = Math.max(loudest, bins[bin] ?? 0)
    return Math.min(1, (loudest / 255) * volume)
  })
}

interface Props {
  clip: MediaClip
  peaks: Peaks
  width: number
}

export const Wave = memo(({ clip, peaks, width }: Props) => {
  const bars = waveBars(peaks, clip, width)
  const path = bars
    .map((height, bar) => `M${bar + (1 - BAR_SHARE) / 2} 1v${-height}h${BAR_SHARE}v${height}`)
    .join('')
  return (
    <svg
      role="img"
      aria-label={TL.wave(clip.id)}
      viewBox={`0 0 ${bars.length} 1`}
      preserveAspectRatio="none"
      className="timeline-wave"
    >
      <path d={path} />
    </svg>
  )
})

/** Draws a sound clip's fades as a line. */
export const FadeLine = ({ clip, pps, width }: { clip: AudioClip; pps: number; width: number }) => {
  const { fadeIn = 0, fadeOut = 0 } = clip
  if (fadeIn === 0 && fadeOut === 0) return null
  return (
    <svg
      viewBox={`0 0 ${width} 1`}
      preserveAspectRatio="none"
      aria-hidden="true"
      className="timeline-fade-line"
    >
      <path d={`M0 1 ${fadeIn * pps} 0H${width - fadeOut * pps}L${width} 1`} />
    </svg>
  )
}
