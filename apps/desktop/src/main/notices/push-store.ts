import { records } from '@pelmoria/contract'
import { readJson, writePrivateFile } from '@pelmoria/engine/basics'

/** An approval whose push is still shown on the phone. */
export interface OpenPush {
  id: string
  /** When it was pushed. */
  at: number
  /** The approval is decided, but its push has not been withdrawn yet. */
  closing?: true
}

export interface PushStore {
  load(): OpenPush[]
  save(entries: OpenPush[]): void
}

export const openStoreFile = (path: string): PushStore => ({
  load: () =>
    records(readJson(path)).flatMap(({ id, at, closing }) =>
      typeof id === 'string' && typeof at === 'number'
        ? [{ id, at, ...(closing === true && { closing }) }]
        : [],
    ),
  save: (entries) => {
    try {
      writePrivateFile(path, JSON.stringify(entries))
    } catch {
      // The entries stay in memory, and the next change writes them again.
    }
  },
})
