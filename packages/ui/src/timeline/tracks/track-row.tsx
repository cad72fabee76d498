import type { TimelineClip, TimelineTrack } from '@pelmoria/contract'
import { memo, type ReactNode } from 'react'
import { distinctKeys, isText } from '../edit/clips'
import type { Peaks } from '../media/peaks-store'
import { TL } from '../texts'
import { ClipBox } from './clip-box'
import { clipsInSight, type Sight } from './clips-in-sight'

interface Props {
  track: TimelineTrack
  fps: number
  pps: number
  sight: Sight
  /** The id of the selected clip, when it is on this track. */
  selected?: string
  /** The ids of the clips that someone else has just changed. */
  lit: ReadonlySet<string>
  /** The problems of clips, by clip id. */
  problems: ReadonlyMap<string, string>
  posters: ReadonlyMap<string, string>
  peaks: ReadonlyMap<string, Peaks>
  /** Draws the handles of the selected clip. */
  handles?: (clip: TimelineClip) => ReactNode
}

/** One track. Usually it is not rendered again when only another one changes. */
export const TrackRow = memo(
  ({ track, fps, pps, sight, selected, lit, problems, posters, peaks, handles }: Props) => {
    const { id, kind } = track
    const isAlwaysDrawn = (clip: string) => clip === selected || lit.has(clip) || problems.has(clip)
    const clips = clipsInSight(track, sight, fps, pps, isAlwaysDrawn)
    const keys = distinctKeys(clips)
    return (
      <li aria-label={TL.track(id)} data-track={id} data-kind={kind} className="timeline-row">
        <div className="timeline-name">{id}</div>
        <div data-lane className="timeline-clips">
          {clips.map((clip, at) => (
            <ClipBox
              key={keys[at]}
              clip={clip}
              kind={kind}
              fps={fps}
              pps={pps}
              selected={clip.id === selected}
              lit={lit.has(clip.id)}
              problems={problems.get(clip.id)}
              poster={kind === 'video' && !isText(clip) ? posters.get(clip.media) : undefined}
              peaks={isText(clip) ? undefined : peaks.get(clip.media)}
            >
              {clip.id === selected ? handles?.(clip) : undefined}
            </ClipBox>
          ))}
        </div>
      </li>
    )
  },
)
