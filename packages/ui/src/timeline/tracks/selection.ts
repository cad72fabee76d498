import type { Timeline, TimelineClip, TimelineSources, TrackKind } from '@pelmoria/contract'
import type { Playhead } from '../desk/playhead'
import type { TimelineDesk } from '../desk/timeline-desk'
import type { Lane } from './lane'

/** How long the selected clip's transitions can be. */
export interface Rooms {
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
  /** What every edit starts from. */
  base: Timeline
  sources: TimelineSources
  kind: TrackKind
  /** As it is shown, perhaps in the middle of a drag. */
  clip: TimelineClip
  rooms: Rooms
}
