import { addSubtitles, type EngineClient } from '@pelmoria/contract'
import { useState } from 'react'
import { olderPc } from '../../client/older-pc'
import type { TimelineDesk } from '../desk/timeline-desk'
import { TL } from '../texts'

export type SubtitleImport = ReturnType<typeof useSubtitleImport>

/** Imports the subtitles of an SRT file as a new track. */
export const useSubtitleImport = (client: EngineClient, sessionKey: string, desk: TimelineDesk) => {
  const [picker, setPicker] = useState<{ files?: string[] }>()
  const [busy, setBusy] = useState(false)
  const [unsupported, setUnsupported] = useState(false)

  const open = async () => {
    setPicker({})
    try {
      const answer = await client.call('timeline.srt', { sessionKey })
      setPicker((now) => now && ('files' in answer ? { files: answer.files } : undefined))
    } catch (error) {
      setPicker(undefined)
      if (olderPc(error)) {
        setUnsupported(true)
        desk.say(TL.srtOld, 'waiting')
      } else desk.fail(error)
    }
  }

  const pick = async (file: string) => {
    setBusy(true)
    try {
      const fps = desk.shown?.fps
      const answer = await client.call('timeline.srt', { sessionKey, file, fps })
      setPicker(undefined)
      const { base } = desk
      if (!('cues' in answer) || !base || !desk.apply(addSubtitles(base, answer.cues))) return
      const { cues, skipped, skippedCount } = answer
      const skippedNote = skippedCount > 0 ? TL.srtSkipped(skippedCount, skipped[0]?.why ?? '') : ''
      desk.say(TL.srtAdded(cues.length) + skippedNote)
    } catch (error) {
      desk.fail(error)
    } finally {
      setBusy(false)
    }
  }

  return { picker, busy, unsupported, open, pick, close: () => setPicker(undefined) }
}
