import { removeKey } from '../edit/keys'
import { FadeHandle, TrimHandle } from './handles'
import { Keys } from './keys'
import { Marks } from './marks'
import type { Selection } from './selection'

/** All handles of the selected clip. */
export const SelectedHandles = (selection: Selection) => {
  const { desk, playhead, base, clip, pps } = selection
  const scale = { clip, fps: base.fps, pps }
  return (
    <>
      <Marks {...scale} selection={selection} />
      <TrimHandle {...selection} side="start" />
      <TrimHandle {...selection} side="end" />
      <FadeHandle {...selection} side="in" />
      <FadeHandle {...selection} side="out" />
      <Keys {...scale} playhead={playhead} onRemove={(key) => desk.apply(removeKey(base, clip.id, key))} />
    </>
  )
}
