import type { EngineClient, WorkFile, WorkKind } from '@pelmoria/contract'
import { useCallback, useLayoutEffect, useRef } from 'react'
import { WORK_COPY } from './texts'

const TRIES = 4

/**
 * Saves an edit of `latest` (null for a new file). `mutate` makes the new text from the current one, or gives up with
 * null; after a conflict it is called again with the other writer's text.
 */
export type SaveWork = (
  name: string,
  latest: WorkFile | null,
  mutate: (text: string | null) => string | null,
) => Promise<WorkFile | null>

/** The saves of one screen run one after the other, each starting from the result of the one before. */
export const useWorkSave = (
  client: EngineClient,
  sessionKey: string,
  kind: WorkKind,
  onSaved?: (file: WorkFile) => void,
): SaveWork => {
  const chain = useRef<Promise<unknown>>(Promise.resolve())
  const written = useRef(new Map<string, WorkFile>())
  const saved = useRef(onSaved)
  useLayoutEffect(() => {
    saved.current = onSaved
  })

  return useCallback(
    (name, latest, mutate) => {
      const key = `${sessionKey}\n${name}`
      const save = async (): Promise<WorkFile | null> => {
        const own = written.current.get(key)
        let current = own && (!latest || own.updatedAt >= latest.updatedAt) ? own : latest
        for (let attempt = 0; attempt < TRIES; attempt++) {
          const text = mutate(current?.text ?? null)
          if (text === null) return null
          const base = current && { base: current.updatedAt }
          const { file, conflict } = await client.call('work.save', { sessionKey, kind, name, text, ...base })
          if (!conflict) {
            written.current.set(key, file)
            saved.current?.(file)
            return file
          }
          current = file
        }
        throw new Error(WORK_COPY.busy)
      }
      const result = chain.current.then(save)
      chain.current = result.catch(() => {}) // its caller hears of the failure
      return result
    },
    [client, sessionKey, kind],
  )
}
