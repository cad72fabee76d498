import type { TimelineMarker } from '@pelmoria/contract'
import { memo, type PointerEvent } from 'react'
import { tooltip } from '../../kit'
import { type Playhead, useTime } from '../desk/playhead'
import { short, timecode, toHundredths } from '../display'
import { TL } from '../texts'
import type { Sight } from './clips-in-sight'
import type { Lane } from './lane'

const SPACINGS = [0.5, 1, 2, 5, 10, 15, 30, 60, 120, 300]
const WIDEST_SPACING = 600
const TICK_WIDTH = 56

export const tickSpacing = (pps: number): number =>
  SPACINGS.find((seconds) => seconds * pps >= TICK_WIDTH) ?? WIDEST_SPACING

interface Props {
  playhead: Playhead
  lane: Lane
  span: number
  pps: number
  sight: Sight
  markers?: readonly TimelineMarker[]
}

/** Shows times. Clicking or dragging moves the play head. */
export const Ruler = ({ playhead, lane, span, pps, sight, markers = [] }: Props) => {
  const time = useTime(playhead)
  const seek = ({ clientX }: PointerEvent) => playhead.goTo(lane.secondsAtX(clientX))
  return (
    <div
      role="slider"
      tabIndex={0}
      aria-label={TL.ruler}
      aria-valuemin={0}
      aria-valuemax={Math.round(span * 10) / 10}
      aria-valuenow={toHundredths(time)}
      aria-valuetext={timecode(time, playhead.fps)}
      onPointerDown={(event) => {
        if (event.button !== 0 || !event.isPrimary) return
        event.currentTarget.setPointerCapture(event.pointerId)
        seek(event)
      }}
      onPointerMove={(event) => {
        if (event.currentTarget.hasPointerCapture(event.pointerId)) seek(event)
      }}
      className="timeline-ruler"
    >
      <Ticks span={span} pps={pps} {...sight} />
      {markers.map(({ at, note }, place) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: two markers may be alike
          key={place}
          role="note"
          aria-label={TL.marker(note)}
          {...tooltip(note)}
          className="timeline-marker"
          style={{ left: at * pps }}
        />
      ))}
    </div>
  )
}

const Ticks = memo(({ span, pps, from, to }: Sight & { span: number; pps: number }) => {
  const spacing = tickSpacing(pps)
  const first = Math.max(0, Math.floor(from / pps / spacing))
  const last = Math.min(Math.floor(span / spacing) + 1, Math.ceil(to / pps / spacing))
  return Array.from({ length: Math.max(0, last - first + 1) }, (_, place) => {
    const seconds = (first + place) * spacing
    return (
      <span
        key={seconds}
        data-whole={Number.isInteger(seconds) || undefined}
        className="timeline-tick"
        style={{ left: seconds * pps }}
      >
        {Number.isInteger(seconds) && short(seconds)}
      </span>
    )
  })
})
