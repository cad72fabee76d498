import { isRecord, parseJson, text } from '@pelmoria/contract'
import { readIfPresent, readJson, writeFileDurableSync } from '../../core'

const MAX_ENTRIES = 500
export const KEY = /^[0-9a-f]{40}$/

/** Points to the saved job of a clip that is still being made. */
export interface PendingJob {
  /** The conversation's folder. */
  cwd: string
  key: string
  sessionKey: string | null
}

/** The saved jobs of all conversations, oldest first. The next start of the application resumes them. */
export interface JobIndex {
  list(): PendingJob[]
  /** Appends the entry and removes an older one for the same job. */
  add(job: PendingJob): void
  remove(cwd: string, key: string): void
}

export const fileIndex = (file: string): JobIndex => {
  /**
   * Returns all entries, and separately those of other jobs. Throws if the file exists but cannot be read, so that it
   * is not overwritten.
   */
  const loadEntries = (cwd: string, key: string): { all: PendingJob[]; rest: PendingJob[] } => {
    const all = readEntries(parseJson(readIfPresent(file)?.toString() ?? ''))
    return { all, rest: all.filter((job) => job.cwd !== cwd || job.key !== key) }
  }
  const write = (jobs: PendingJob[]) => writeFileDurableSync(file, JSON.stringify(jobs.slice(-MAX_ENTRIES)))
  return {
    list: () => readEntries(readJson(file)),
    add: ({ cwd, key, sessionKey }) => write([...loadEntries(cwd, key).rest, { cwd, key, sessionKey }]),
    remove: (cwd, key) => {
      const { all, rest } = loadEntries(cwd, key)
      if (rest.length < all.length) write(rest)
    },
  }
}

const readEntries = (value: unknown): PendingJob[] =>
  (Array.isArray(value) ? value.filter(isRecord) : []).flatMap(({ cwd, key, sessionKey }) =>
    typeof cwd === 'string' && typeof key === 'string' && KEY.test(key)
      ? [{ cwd, key, sessionKey: text(sessionKey) ?? null }]
      : [],
  )
