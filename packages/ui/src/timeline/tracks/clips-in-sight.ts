import { secondsOf, type TimelineClip, type TimelineTrack } from '@pelmoria/contract'
import { endOf } from '../edit/clips'
import { LEAST_WIDTH } from './clip-box'

/** A part of the lane, in pixels from the timeline's start. */
export interface Sight {
  from: number
  to: number
}

/**
 * The visible clips of a track. If clips are too short to be told apart, only some are drawn, but always those for
 * which `always` returns true.
 */
export const clipsInSight = (
  { clips }: TimelineTrack,
  { from, to }: Sight,
  fps: number,
  pps: number,
  always: (id: string) => boolean,
): TimelineClip[] => {
  let free = Number.NEGATIVE_INFINITY
  return (clips as TimelineClip[]).filter((clip) => {
    const left = clip.at * pps
    const right = secondsOf(endOf(clip, fps), fps) * pps
    if (always(clip.id)) return true
    if (left > to || Math.max(right, left + LEAST_WIDTH) < from || (left < free && right < free)) return false
    free = left + LEAST_WIDTH / 2
    return true
  })
}
