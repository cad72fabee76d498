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

/** While it plays, a clip is made ready so long before it shows. A video that begins to load at a cut leaves it black. */
const READY_SECONDS = 1

/** The picture and the sound at the play head, put together in the page. The export is the judge of both. */
export const Program = ({ timeline, playhead, media, posters }: Props) => {
  const { fps } = timeline
  const time = useTime(playhead)
  const playing = usePlaying(playhead)
  const [placed] = useState(() => new PlacedClips())
  const frame = frameOf(time, fps)
  // At rest the monitor shows the frame that the time names, which may begin a little later.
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
          const waits = frame < from
          return (
            <Layer
              key={key}
              kind={kind}
              clip={clip}
              z={z}
              time={waits ? secondsOf(from, fps) : moment}
              fps={fps}
              alpha={waits ? 0 : drawn && kind !== 'audio' ? alphaAt(drawn, frame) : 1}
              gain={drawn ? soundAt(drawn, frame, fadeIn, fadeOut, fps) : 1}
              playing={playing && !waits}
              media={isText(clip) ? undefined : media.get(clip.media)}
              poster={isText(clip) ? undefined : posters.get(clip.media)}
            />
          )
        })}
      </div>
    </div>
  )
}
