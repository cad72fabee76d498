import './character.css'
import type { SeatState } from '@pelmoria/contract'
import { type AnimationEvent, memo } from 'react'
import { FRAMES, lookOf, personFrames } from './person'
import { Pixel } from './pixel'
import { SCALE } from './sprite'

type Props = {
  /** Determines the character's looks. */
  seed: string
  state: SeatState
  /** The initial of a person. An agent has none. */
  tag?: string
}

/**
 * React listens to `animationiteration`, so the end of every cycle wakes the page. With a common start time, all
 * characters wake it in the same frames.
 */
const syncAnimations = ({ target }: AnimationEvent) => {
  for (const animation of (target as Element).getAnimations()) animation.startTime = 0
}

/** Contains all frames. The stylesheet shows one, by the `data-pose` and `data-state` of the parent element. */
export const Character = memo(({ seed, state, tag }: Props) => {
  const frames = personFrames(lookOf(seed), state, tag === undefined, tag)
  return (
    <div className="character" onAnimationStart={syncAnimations}>
      <span className="absolute -bottom-0.5 left-0.5 h-1.5 w-5 rounded-full bg-black/15" />
      {FRAMES.map((frame) => (
        <Pixel key={frame} sprite={frames[frame]} scale={SCALE} className={frame} />
      ))}
      {tag && <span className="tag">{tag}</span>}
    </div>
  )
})
