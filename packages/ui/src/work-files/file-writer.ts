import type { EngineClient, WorkFile, WorkKind } from '@pelmoria/contract'
import { wasNotSent } from '../client/link-down'
import { WORK_COPY } from './texts'

const TRIES = 4
/** How long a write waits for a lost connection to another PC. */
const RECONNECT_WAIT_MS = 5 * 60_000
/** The same for a whiteboard. Shorter, since a whiteboard does not show an edit until it is saved. */
const BOARD_WAIT_MS = 20_000
const RETRY_PAUSE_MS = 500

export interface WorkPlace {
  client: EngineClient
  sessionKey: string
  kind: WorkKind
  name: string
}

/**
 * Returns the new text for the current one, which is null for a new file. Null cancels the edit. After a conflict it is
 * called again with the other writer's version.
 */
type TextEdit = (text: string | null, updatedAt?: number) => string | null | Promise<string | null>

/** Writes the files of one screen: one write at a time, each starting from the result of the one before. */
export class FileWriter {
  private last: Promise<unknown> = Promise.resolve()
  /** Each file as the last write has left or found it. */
  private readonly known = new Map<string, WorkFile>()

  /** `latest` is the file as it was last listed. Resolves to the written file, or to null if the edit gave up. */
  write(place: WorkPlace, latest: WorkFile | null, edit: TextEdit): Promise<WorkFile | null> {
    const result = this.last.then(() => this.save(place, latest, edit))
    this.last = result.catch(() => {}) // the caller handles the failure
    return result
  }

  private async save({ client, ...place }: WorkPlace, latest: WorkFile | null, edit: TextEdit) {
    const key = `${place.sessionKey}\n${place.name}`
    const known = this.known.get(key)
    let current = known && (!latest || known.updatedAt >= latest.updatedAt) ? known : latest
    for (let attempt = 0; attempt < TRIES; attempt++) {
      const text = await edit(current?.text ?? null, current?.updatedAt)
      if (text === null) return null
      const base = current && { base: current.updatedAt }
      const call = () => client.call('work.save', { ...place, text, ...base })
      const waitMs = place.kind === 'board' ? BOARD_WAIT_MS : RECONNECT_WAIT_MS
      const { file, conflict } = await retryUntilReached(call, waitMs)
      this.known.set(key, file)
      if (!conflict) return file
      current = file
    }
    throw new Error(WORK_COPY.busy)
  }
}

/**
 * Retries a call while the connection is down, for up to `waitMs`. A call that was sent is not repeated, since the file
 * may already have the edit.
 */
const retryUntilReached = async <Answer>(call: () => Promise<Answer>, waitMs: number): Promise<Answer> => {
  const began = Date.now()
  for (;;) {
    try {
      return await call()
    } catch (error) {
      if (!wasNotSent(error) || Date.now() - began > waitMs) throw error
      await new Promise((resolve) => setTimeout(resolve, RETRY_PAUSE_MS))
    }
  }
}
