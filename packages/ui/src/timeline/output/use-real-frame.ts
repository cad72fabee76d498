import { type EngineClient, snapSeconds } from '@pelmoria/contract'
import { useState } from 'react'
import type { Playhead } from '../desk/playhead'
import type { TimelineDesk } from '../desk/timeline-desk'

/** Renders the frame at the play head exactly as the export will. */
export const useRealFrame = (
  client: EngineClient,
  sessionKey: string,
  desk: TimelineDesk,
  playhead: Playhead,
) => {
  const [frame, setFrame] = useState<{ at: number; src: string }>()
  const [busy, setBusy] = useState(false)
  const renderFrame = async () => {
    const at = snapSeconds(playhead.state.time, playhead.fps)
    setBusy(true)
    try {
      await desk.saved()
      const { name } = desk.state.file
      const { frames } = await client.call('timeline.frames', { sessionKey, name, at: [at] })
      const [made] = frames
      if (made) setFrame({ at, src: `data:${made.mediaType};base64,${made.data}` })
    } catch (error) {
      desk.fail(error)
    }
    setBusy(false)
  }
  return { frame, busy, renderFrame, close: () => setFrame(undefined) }
}
