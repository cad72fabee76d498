import type { EngineClient, WorkFile, WorkKind } from '@pelmoria/contract'
import { useCallback, useEffect, useState } from 'react'
import { draftKeyOf, isThisPc, lastWork, waitingEdits } from '../unsaved'
import { FileWriter } from './file-writer'

/**
 * Saves an edit of `latest`, which is null for a new file. `mutate` returns the new text, or null to cancel; after a
 * conflict it runs again. `words` is the text that the person wrote: if the window closes while the connection is lost,
 * the next window reports it as unsaved.
 */
export type SaveWork = (
  name: string,
  latest: WorkFile | null,
  mutate: (text: string | null) => string | null,
  words?: string,
) => Promise<WorkFile | null>

/** The saves of one screen run one after the other. */
export const useWorkSave = (client: EngineClient, sessionKey: string, kind: WorkKind): SaveWork => {
  const [writer] = useState(() => new FileWriter())
  const place = `${draftKeyOf(client, sessionKey)}:${kind}`
  useEffect(() => void waitingEdits.reportUnsaved(place), [place])
  return useCallback(
    (name, latest, mutate, words) => {
      const save = writer.write({ client, sessionKey, kind, name }, latest, mutate)
      if (words !== undefined && !isThisPc(place))
        lastWork.add(waitingEdits.add(place, { name, words }, save))
      return save
    },
    [writer, client, sessionKey, kind, place],
  )
}
