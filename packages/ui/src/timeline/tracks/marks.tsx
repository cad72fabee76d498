import {
  frameOf,
  secondsOf,
  type TimelineClip,
  type TimelineTransition,
  type VideoClip,
} from '@pelmoria/contract'
import type { KeyboardEvent } from 'react'
import { classes, tooltip } from '../../kit'
import { toHundredths } from '../display'
import { setTransition } from '../edit/transitions'
import { TL } from '../texts'
import type { Selection } from './selection'

/** The shapes for a dissolve, a fade in and a fade out. */
const FIGURES = { dissolve: 'M0 0 1 1M0 1 1 0', in: 'M0 1 1 0', out: 'M0 0 1 1' } as const
const MAX_SECONDS = 10

interface Props {
  clip: TimelineClip
  fps: number
  pps: number
  /** Set for the selected clip, so that keys can change the length of a dissolve. */
  selection?: Selection
}

/** Marks the dissolves and fades of a clip. */
export const Marks = ({ clip, fps, pps, selection }: Props) => {
  const into = clip.transitionIn
  const out = (clip as VideoClip).transitionOut
  return (
    <>
      {into && (
        <Mark
          side={into.kind === 'dissolve' ? 'dissolve' : 'in'}
          {...{ transition: into, fps, pps, selection }}
        />
      )}
      {out && <Mark side="out" {...{ transition: out, fps, pps }} />}
    </>
  )
}

/**
 * How many pixels of the clip the transition mark at its start covers. Half of a dissolve's mark lies before the clip.
 */
export const markedWidth = ({ transitionIn: into }: TimelineClip, fps: number, pps: number): number => {
  if (!into) return 0
  const frames = frameOf(into.seconds, fps)
  return secondsOf(into.kind === 'dissolve' ? Math.ceil(frames / 2) : frames, fps) * pps
}

interface MarkProps {
  side: keyof typeof FIGURES
  transition: TimelineTransition
  fps: number
  pps: number
  selection?: Selection
}

const Mark = ({ side, transition, fps, pps, selection }: MarkProps) => {
  const frames = frameOf(transition.seconds, fps)
  const seconds = secondsOf(frames, fps)
  const label = TL.markOf(TL.mark[side], seconds)
  const before = side === 'dissolve' ? secondsOf(Math.floor(frames / 2), fps) * pps : 0
  const style = {
    width: Math.max(4, seconds * pps),
    ...(side === 'out' ? { right: 0 } : { left: -before }),
  }
  const figure = (
    <svg viewBox="0 0 1 1" preserveAspectRatio="none" aria-hidden="true">
      <path d={FIGURES[side]} />
    </svg>
  )
  if (side !== 'dissolve' || !selection)
    return (
      <div role="img" aria-label={label} className="timeline-mark" style={style}>
        {figure}
      </div>
    )

  const { desk, base, clip, sources } = selection
  const keyDown = (event: KeyboardEvent) => {
    const step = event.shiftKey ? Math.round(fps) || 1 : 1 // a second, or one frame
    const to = { ...lengthByKey(frames, step) }[event.key]
    if (to === undefined || event.altKey) return
    event.preventDefault()
    event.stopPropagation()
    desk.apply(setTransition(base, clip.id, 'in', 'dissolve', secondsOf(to, fps), sources))
  }
  return (
    <div
      role="slider"
      tabIndex={0}
      aria-label={TL.dissolveOf(clip.id)}
      aria-valuemin={0}
      aria-valuemax={MAX_SECONDS}
      aria-valuenow={toHundredths(seconds)}
      aria-valuetext={label}
      {...tooltip(label)}
      onKeyDown={keyDown}
      className={classes('timeline-mark', 'timeline-mark-held')}
      style={style}
    >
      {figure}
    </div>
  )
}

/** The length of a dissolve after each key, in frames. */
const lengthByKey = (frames: number, step: number): Record<string, number> => {
  const [less, more] = [Math.max(1, frames - step), frames + step]
  return {
    ArrowLeft: less,
    ArrowDown: less,
    ArrowRight: more,
    ArrowUp: more,
    Delete: 0,
    Backspace: 0,
  }
}
