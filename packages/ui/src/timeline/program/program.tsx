import { type AudioClip, alphaAt, frameOf, secondsOf, type Timeline } from '@pelmoria/contract'
import { useState } from 'react'
import { type Playhead, usePlaying, useTime } from '../desk/playhead'
import { isText } from '../edit/clips'
import { soundAt } from '../edit/transitions'
import type { LoadedMedia } from '../media/media-store'
import { TL } from '../texts'
import { Layer } from './layer'
import { programBox } from './place-style'
import { PlacedClips } from './placed-clips'

interface Props {
  timeline: Timeline
  playhead: Playhead
  media: ReadonlyMap<string, LoadedMedia>
  posters: ReadonlyMap<string, string>
}

/** During playback a clip is loaded this early. A video that starts loading at the cut would show black. */
const READY_SECONDS = 1

/** Plays picture and sound at the play head, composed by the page. Only the export is exact. */
export const Program = ({ timeline, playhead, media, posters }: Props) => {
  const { fps } = timeline
  const time = useTime(playhead)
  const playing = usePlaying(playhead)
  const [placed] = useState(() => new PlacedClips())
  const frame = frameOf(time, fps)
  // While paused, use the exact start of the frame, which may be slightly later than `time`.
  const moment = playing ? time : secondsOf(frame, fps)
  const ahead = playing ? frameOf(READY_SECONDS, fps) : 0
  return (
    <div className="flex justify-center">
      <div
        role="img"
        aria-label={TL.program}
        style={programBox(timeline)}
        className="relative isolate overflow-hidden rounded-xl bg-black"
      >
        {placed.at(timeline, frame, ahead).map(({ key, track: { kind }, clip, z, drawn, from }) => {
          const { fadeIn, fadeOut } = kind === 'audio' ? (clip as AudioClip) : {}
          const isUpcoming = frame < from
          return (
            <Layer
              key={key}
              kind={kind}
              clip={clip}
              z={z}
              time={isUpcoming ? secondsOf(from, fps) : moment}
              fps={fps}
              alpha={isUpcoming ? 0 : drawn && kind !== 'audio' ? alphaAt(drawn, frame) : 1}
              gain={drawn ? soundAt(drawn, frame, fadeIn, fadeOut, fps) : 1}
              playing={playing && !isUpcoming}
              media={isText(clip) ? undefined : media.get(clip.media)}
              poster={isText(clip) ? undefined : posters.get(clip.media)}
            />
          )
        })}
      </div>
    </div>
  )
}
