import { type RefObject, useEffect, useLayoutEffect, useState } from 'react'
import { useMotionOk } from '../../kit'
import type { ActorSeat, Spots } from './actors'
import { Cast } from './cast'

/** Runs the characters of the map in `box`. There is a frame loop only while they can be seen, and may move. */
export const useActors = (
  seats: readonly ActorSeat[],
  spots: Spots,
  box: RefObject<HTMLElement | null>,
): Cast => {
  const [cast] = useState(() => new Cast())
  const moving = useMotionOk()
  const running = useInSight(box) && moving && seats.length > 0

  useLayoutEffect(() => cast.seat(seats, spots, performance.now(), !moving), [cast, seats, spots, moving])

  useEffect(() => {
    if (!running) return
    let last: number | undefined
    let request = requestAnimationFrame(function frame(now) {
      cast.advance(now, now - (last ?? now))
      last = now
      request = requestAnimationFrame(frame)
    })
    return () => cancelAnimationFrame(request)
  }, [cast, running])

  return cast
}

/** False while it is not drawn, as behind another PC's screen. A minimised window gets no frames anyway. */
const useInSight = (box: RefObject<HTMLElement | null>): boolean => {
  const [inSight, setInSight] = useState(false)
  useEffect(() => {
    const observer = new IntersectionObserver((entries) =>
      setInSight(entries.at(-1)?.isIntersecting === true),
    )
    if (box.current) observer.observe(box.current)
    return () => observer.disconnect()
  }, [box])
  return inSight
}
