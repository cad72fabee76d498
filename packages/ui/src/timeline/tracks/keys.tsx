import { frameOf, secondsOf, type TimelineClip } from '@pelmoria/contract'
import type { KeyboardEvent } from 'react'
import type { Playhead } from '../desk/playhead'
import { keysOf } from '../edit/keys'
import { TL } from '../texts'

interface Props {
  clip: TimelineClip
  fps: number
  pps: number
  /** Only for the selected clip: a click on a keyframe then moves the play head to it. */
  playhead?: Playhead
  onRemove?: (key: number) => void
}

/** Marks the keyframes of a clip. */
export const Keys = ({ clip, fps, pps, playhead, onRemove }: Props) =>
  keysOf(clip).map((key, at) => {
    const seconds = secondsOf(frameOf(key.t, fps), fps)
    const label = TL.key(clip.id, at + 1, seconds)
    const style = { left: seconds * pps }
    if (!playhead)
      return <span key={key.t} role="img" aria-label={label} className="timeline-key" style={style} />
    const keyDown = (event: KeyboardEvent) => {
      if (!onRemove || (event.key !== 'Delete' && event.key !== 'Backspace')) return
      event.preventDefault()
      event.stopPropagation()
      onRemove(at)
    }
    return (
      <button
        key={key.t}
        type="button"
        aria-label={label}
        onPointerDown={(event) => event.stopPropagation()}
        onClick={(event) => {
          event.stopPropagation()
          playhead.goTo(clip.at + seconds)
        }}
        onKeyDown={keyDown}
        className="timeline-key timeline-key-held"
        style={style}
      />
    )
  })
