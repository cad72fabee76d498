import { type AudioClip, alphaAt, frameOf, type Timeline } from '@pelmoria/contract'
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

/** The picture and the sound at the play head, put together in the page. The export is the judge of both. */
export const Program = ({ timeline, playhead, media, posters }: Props) => {
  const { fps } = timeline
  const time = useTime(playhead)
  const playing = usePlaying(playhead)
  const [placed] = useState(() => new PlacedClips())
  const frame = frameOf(time, fps)
  return (
    <div className="flex justify-center">
      <div
        role="img"
        aria-label={TL.program}
        style={programBox(timeline)}
        className="relative isolate overflow-hidden rounded-xl bg-black"
      >
        {placed.at(timeline, frame).map(({ key, track: { kind }, clip, z, drawn }) => {
          const { fadeIn, fadeOut } = kind === 'audio' ? (clip as AudioClip) : {}
          return (
            <Layer
              key={key}
              kind={kind}
              clip={clip}
              z={z}
              time={time}
              fps={fps}
              alpha={drawn && kind !== 'audio' ? alphaAt(drawn, frame) : 1}
              gain={drawn ? soundAt(drawn, frame, fadeIn, fadeOut, fps) : 1}
              playing={playing}
              media={isText(clip) ? undefined : media.get(clip.media)}
              poster={isText(clip) ? undefined : posters.get(clip.media)}
            />
          )
        })}
      </div>
    </div>
  )
}
