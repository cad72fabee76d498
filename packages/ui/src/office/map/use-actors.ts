import { type RefObject, useEffect, useLayoutEffect, useState } from 'react'
import { useMotionOk } from '../../kit'
import type { ActorSeat, Spots } from './actors'
import { Cast } from './cast'

/** Animates the characters of the map in `box` while it is visible and motion is allowed. */
export const useActors = (
  seats: readonly ActorSeat[],
  spots: Spots,
  box: RefObject<HTMLElement | null>,
): Cast => {
  const [cast] = useState(() => new Cast())
  const moving = useMotionOk()
  const running = useInSight(box) && moving

  useLayoutEffect(() => cast.seat(seats, spots, performance.now(), !moving), [cast, seats, spots, moving])

  // biome-ignore lint/correctness/useExhaustiveDependencies: new seats may end the rest
  useEffect(() => (running ? cast.run() : undefined), [cast, running, seats])

  return cast
}

/**
 * False while the map is not rendered, for example behind another PC's screen. A minimised window gets no frames
 * anyway.
 */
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
