import { type AudioClip, secondsOf, type TimelineClip, type TrackKind } from '@pelmoria/contract'
import { memo, type ReactNode } from 'react'
import { tooltip } from '../../kit'
import { isText, lengthOf } from '../edit/clips'
import type { Peaks } from '../media/peaks-store'
import { TL } from '../texts'
import { Keys } from './keys'
import { Marks, markedWidth } from './marks'
import { FadeLine, Wave } from './wave'

/** Keeps the shortest clip visible and clickable. */
export const LEAST_WIDTH = 4
/** The name is hidden in narrower clips. */
const NAMED_WIDTH = 20

interface Props {
  clip: TimelineClip
  kind: TrackKind
  fps: number
  pps: number
  selected: boolean
  /** Whether someone else has just changed the clip. */
  lit: boolean
  /** The clip's problems, one in each line. */
  problems?: string
  poster?: string
  peaks?: Peaks
  /** The handles of the selected clip, which include its transition marks. */
  children?: ReactNode
}

/** One clip on its track. `useClipGestures` handles its events. */
export const ClipBox = memo(
  ({ clip, kind, fps, pps, selected, lit, problems, poster, peaks, children }: Props) => {
    const seconds = secondsOf(lengthOf(clip, fps), fps)
    const width = Math.max(LEAST_WIDTH, seconds * pps)
    const nameLeft = Math.min(width / 2, markedWidth(clip, fps, pps))
    const name = isText(clip) ? clip.text.split('\n', 1)[0] : clip.media
    return (
      <div
        data-clip={clip.id}
        data-kind={kind}
        data-selected={selected || undefined}
        data-lit={lit || undefined}
        data-faulty={problems ? true : undefined}
        className="timeline-clip"
        style={{ left: clip.at * pps, width }}
      >
        <button
          type="button"
          aria-label={TL.clip(clip.id, name ?? '', seconds)}
          aria-pressed={selected}
          {...tooltip(problems)}
          className="timeline-face"
          style={{ backgroundImage: poster && `url(data:image/jpeg;base64,${poster})` }}
        >
          {peaks && !isText(clip) && <Wave clip={clip} peaks={peaks} width={width} />}
          {kind === 'audio' && <FadeLine clip={clip as AudioClip} pps={pps} width={width} />}
          {width >= NAMED_WIDTH && (
            <span
              data-on-picture={poster ? true : undefined}
              style={{ left: nameLeft, maxWidth: width - nameLeft }}
            >
              {name}
            </span>
          )}
        </button>
        {children ?? (
          <>
            <Marks clip={clip} fps={fps} pps={pps} />
            <Keys clip={clip} fps={fps} pps={pps} />
          </>
        )}
      </div>
    )
  },
)
