import type { EngineClient, WorkFile, WorkKind } from '@pelmoria/contract'
import { useCallback, useState } from 'react'
import { FileWriter } from './file-writer'

/** Saves an edit of `latest`, which is null for a new file. `mutate` follows the rules of a `TextEdit`. */
export type SaveWork = (
  name: string,
  latest: WorkFile | null,
  mutate: (text: string | null) => string | null,
) => Promise<WorkFile | null>

/** The saves of one screen run one after the other. */
export const useWorkSave = (client: EngineClient, sessionKey: string, kind: WorkKind): SaveWork => {
  const [writer] = useState(() => new FileWriter())
  return useCallback(
    (name, latest, mutate) => writer.write({ client, sessionKey, kind, name }, latest, mutate),
    [writer, client, sessionKey, kind],
  )
}
