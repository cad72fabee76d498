// The handles that trim and fade the selected clip.
import { secondsOf } from '@pelmoria/contract'
import { timecode } from '../display'
import { endOf, isText, totalOf } from '../edit/clips'
import { trimClip } from '../edit/move-and-cut'
import { fadeOf, setFade } from '../edit/transitions'
import { TL } from '../texts'
import { Grip } from './grip'
import type { Selection } from './selection'

/** Screen readers hear the timeline's length plus these seconds as a trim handle's maximum. It limits nothing. */
const BEYOND_END = 60

export const TrimHandle = ({ side, clip, ...more }: Selection & { side: 'start' | 'end' }) => {
  const { base, sources } = more
  const { fps } = base
  const value = side === 'start' ? clip.at : secondsOf(endOf(clip, fps), fps)
  const source = !isText(clip) && Object.hasOwn(sources, clip.media) ? sources[clip.media] : undefined
  return (
    <Grip
      {...more}
      label={TL[side](clip.id)}
      value={value}
      max={totalOf(base) + BEYOND_END}
      text={timecode(value, fps)}
      edit={(to) => trimClip(base, clip.id, side, to, source?.seconds)}
      className="timeline-trim"
      style={{ left: side === 'start' ? 0 : '100%' }}
    />
  )
}

export const FadeHandle = ({ side, clip, kind, limits, ...more }: Selection & { side: 'in' | 'out' }) => {
  const { base, sources, pps } = more
  const value = fadeOf(clip, side, kind, base.fps)
  const [label, edge, room] =
    side === 'in'
      ? ([TL.fadeIn, 'left', limits.fadeIn] as const)
      : ([TL.fadeOut, 'right', limits.fadeOut] as const)
  const dissolves = side === 'in' && clip.transitionIn?.kind === 'dissolve'
  if (dissolves || (room <= 0 && value <= 0)) return null
  return (
    <Grip
      {...more}
      label={label(clip.id)}
      value={value}
      max={Math.max(room, value)}
      text={TL.seconds(value)}
      mirrored={side === 'out'}
      keys={{ Home: 0, End: room }}
      edit={(to) => setFade(base, clip.id, side, Math.max(0, to), sources)}
      className="timeline-fade"
      style={{ [edge]: value * pps }}
    />
  )
}
