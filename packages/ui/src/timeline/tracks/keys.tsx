import { frameOf, secondsOf, type TimelineClip } from '@pelmoria/contract'
import type { KeyboardEvent } from 'react'
import { isComposing } from '../../kit'
import { keysOf, removeKey } from '../edit/keys'
import { TL } from '../texts'
import type { Selection } from './selection'

interface Props {
  clip: TimelineClip
  fps: number
  pps: number
  /** Lets the person go to the keys and remove them. */
  selection?: Selection
}

/** Where a clip's motion has its keys. */
export const Keys = ({ clip, fps, pps, selection }: Props) =>
  keysOf(clip).map((key, at) => {
    const seconds = secondsOf(frameOf(key.t, fps), fps)
    const label = TL.key(clip.id, at + 1, seconds)
    const style = { left: seconds * pps }
    if (!selection)
      return <span key={key.t} role="img" aria-label={label} className="timeline-key" style={style} />
    const { desk, playhead, base } = selection
    const keyDown = (event: KeyboardEvent) => {
      if ((event.key !== 'Delete' && event.key !== 'Backspace') || isComposing(event)) return
      event.preventDefault()
      event.stopPropagation()
      desk.apply(removeKey(base, clip.id, at))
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
