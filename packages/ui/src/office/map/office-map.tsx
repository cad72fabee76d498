import type { OfficeView } from '@pelmoria/contract'
import { useMemo, useRef } from 'react'
import type { Lounge } from '../../rooms'
import { mapRooms } from '../map-rooms'
import { floorPlan } from './floor-plan'
import { Room } from './room'
import { moveBetweenSeats } from './seat-keys'
import type { TableControls } from './table'
import { useActors } from './use-actors'
import { useWidth } from './use-width'

type Props = TableControls & { view: OfficeView; lounge: Lounge | null; now: number; onDesk: () => void }

/** The office as a floor plan in pixel art. */
export const OfficeMap = ({ view, lounge, now, ...controls }: Props) => {
  const { box, width } = useWidth()
  const plan = useMemo(() => floorPlan(mapRooms(view, lounge), width), [view, lounge, width])
  const floor = useRef<HTMLDivElement>(null)
  const cast = useActors(plan.actorSeats, plan.spots, floor)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the seats' buttons
    <div ref={box} onKeyDown={moveBetweenSeats} style={{ height: plan.height }}>
      {/* Not rendered in a hidden window, which stops all animations. */}
      <div
        ref={floor}
        className="relative isolate mx-auto h-full in-data-off-screen:hidden"
        style={{ width: plan.width }}
      >
        {plan.rooms.map((place) => (
          <Room
            key={place.id}
            place={place}
            cast={cast}
            now={now}
            aiRequests={lounge?.aiRequests ?? 0}
            {...controls}
          />
        ))}
      </div>
    </div>
  )
}
