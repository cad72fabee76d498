import type { Timeline, TimelineClip, TimelineSources, TrackKind } from '@pelmoria/contract'
import type { Playhead } from '../desk/playhead'
import type { TimelineDesk } from '../desk/timeline-desk'
import type { Lane } from './lane'

/** The maximum lengths of the selected clip's transitions. */
export interface TransitionLimits {
  /** In frames. */
  dissolve: number
  /** In seconds. */
  fadeIn: number
  fadeOut: number
}

/** The selected clip while it can be edited, and what its handles need. */
export interface Selection {
  desk: TimelineDesk
  playhead: Playhead
  lane: Lane
  pps: number
  /** The version that an edit changes. */
  base: Timeline
  sources: TimelineSources
  kind: TrackKind
  /** The clip as it is shown, which may be in the middle of a drag. */
  clip: TimelineClip
  limits: TransitionLimits
}
