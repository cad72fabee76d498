import type { Timeline, TimelineClip, TimelineIssue, TrackKind } from '@pelmoria/contract'
import { type CSSProperties, useLayoutEffect, useState } from 'react'
import { type Playhead, useTime } from '../desk/playhead'
import type { TimelineDesk } from '../desk/timeline-desk'
import { clipById, distinctKeys, totalOf, trackRows } from '../edit/clips'
import type { Peaks } from '../media/peaks-store'
import { TL } from '../texts'
import type { Sight } from './clips-in-sight'
import { Keys } from './keys'
import { LABEL_W, Lane } from './lane'
import { Marks } from './marks'
import { Ruler } from './ruler'
import { SelectedHandles } from './selected-handles'
import type { TransitionLimits } from './selection'
import { TrackRow } from './track-row'
import { useClipGestures } from './use-clip-gestures'
import './tracks.css'

interface Props {
  desk: TimelineDesk
  playhead: Playhead
  /** Includes a drag that has not ended. */
  timeline: Timeline
  /** The minimum length of the ruler in seconds. */
  span: number
  /** Pixels per second. */
  pps: number
  sight: Sight
  /** The problems of clips. */
  issues: readonly TimelineIssue[]
  editable: boolean
  /** How long the selected clip's transitions may be; undefined while no clip can be edited. */
  limits: TransitionLimits | undefined
  posters: ReadonlyMap<string, string>
  peaks: ReadonlyMap<string, Peaks>
}

/** The ruler and the tracks, drawn to scale. */
export const Tracks = ({ desk, playhead, timeline, span, pps, sight, ...more }: Props) => {
  const { issues, editable, limits, posters, peaks } = more
  const { base, sources, state } = desk
  const [lane] = useState(() => new Lane())
  useLayoutEffect(() => {
    lane.pps = pps
  }, [lane, pps])
  const gestures = useClipGestures(desk, playhead, lane, editable)
  const covered = Math.max(span, totalOf(timeline))
  const rows = trackRows(timeline)
  const keys = distinctKeys(rows)
  const selected = state.selected === undefined ? undefined : clipById(timeline, state.selected)
  const handlesOf = (kind: TrackKind) => (clip: TimelineClip) => {
    if (editable && base && limits)
      return <SelectedHandles {...{ desk, playhead, lane, pps, base, sources, clip, kind, limits }} />
    const scale = { clip, fps: timeline.fps, pps }
    return (
      <>
        <Marks {...scale} />
        <Keys {...scale} playhead={playhead} />
      </>
    )
  }
  return (
    <div
      ref={lane.attach}
      {...gestures}
      data-editable={editable || undefined}
      className="timeline-tracks"
      style={{ width: LABEL_W + Math.ceil(covered * pps) + 8, '--label': `${LABEL_W}px` } as CSSProperties}
    >
      <div className="timeline-head">
        <div className="timeline-name" />
        <Ruler
          playhead={playhead}
          lane={lane}
          span={covered}
          pps={pps}
          sight={sight}
          markers={timeline.markers}
        />
      </div>
      <ul aria-label={TL.tracks}>
        {rows.map((track, at) => (
          <TrackRow
            key={keys[at]}
            track={track}
            fps={timeline.fps}
            pps={pps}
            sight={sight}
            selected={track === selected?.track ? selected.clip.id : undefined}
            lit={state.lit}
            problems={issues.length > 0 ? problemsOf(issues) : NO_PROBLEMS}
            posters={posters}
            peaks={peaks}
            handles={track === selected?.track ? handlesOf(track.kind) : undefined}
          />
        ))}
      </ul>
      <PlayheadLine playhead={playhead} pps={pps} />
    </div>
  )
}

const PlayheadLine = ({ playhead, pps }: { playhead: Playhead; pps: number }) => (
  <div className="timeline-playhead" style={{ translate: useTime(playhead) * pps }} />
)

const NO_PROBLEMS: ReadonlyMap<string, string> = new Map()

/** The problems of clips, by clip id. */
const problemsOf = (issues: readonly TimelineIssue[]): Map<string, string> => {
  const problems = new Map<string, string>()
  for (const { clip, message } of issues) {
    if (clip === undefined) continue
    const before = problems.get(clip)
    problems.set(clip, before === undefined ? message : `${before}\n${message}`)
  }
  return problems
}
