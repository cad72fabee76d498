import type { EngineClient, WorkFile, WorkKind } from '@pelmoria/contract'
import { useCallback, useLayoutEffect, useRef } from 'react'
import { neverLeft } from '../client/link-down'
import { WORK_COPY } from './texts'

const TRIES = 4
/** How long a save waits for a lost connection to another PC. */
const LINE_WAIT_MS = 20_000
/** A sheet shows the edit while its save waits. */
const SHEET_WAIT_MS = 5 * 60_000
const LINE_PAUSE_MS = 500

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
          const waitMs = kind === 'sheet' ? SHEET_WAIT_MS : LINE_WAIT_MS
          const write = () => client.call('work.save', { sessionKey, kind, name, text, ...base })
          const { file, conflict } = await onceReached(write, waitMs)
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
      chain.current = result.catch(() => {}) // the caller handles the failure
      return result
    },
    [client, sessionKey, kind],
  )
}

/**
 * Waits until a lost connection is back. A call that was sent is not repeated, since the file may already have the
 * edit.
 */
const onceReached = async <Answer>(call: () => Promise<Answer>, waitMs: number): Promise<Answer> => {
  const began = Date.now()
  for (;;) {
    try {
      return await call()
    } catch (error) {
      if (!neverLeft(error) || Date.now() - began > waitMs) throw error
      await new Promise((resolve) => setTimeout(resolve, LINE_PAUSE_MS))
    }
  }
}
