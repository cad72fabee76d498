import { readFileSync, statSync } from 'node:fs'
import { fields } from '@pelmoria/contract'
import { type Settings, sha256 } from '../core'

const KEY = 'approval.documents'
/** Of more files only the latest are remembered. */
const MOST_FILES = 500
/** Reading a larger file would stall the engine. */
const LARGEST_BYTES = 10_000_000
/** In place of a hash: the person has allowed every change. */
const ALLOWED = 'allowed'

/** A hash of the file's content. Null if there is no file, and an empty text if it cannot be read at once. */
const contentOf = (file: string): string | null => {
  try {
    const stats = statSync(file, { throwIfNoEntry: false })
    if (!stats) return null
    return stats.isFile() && stats.size <= LARGEST_BYTES ? sha256(readFileSync(file)) : ''
  } catch {
    return '' // An unreadable file may be the person's.
  }
}

/**
 * The person's documents that unwatched work may replace: those that it has made and nobody has changed since, and
 * those for which the person has allowed it.
 */
export class UnwatchedDocuments {
  constructor(private readonly settings: Settings) {}

  /** Also true for a file that does not exist yet. */
  mayReplace(file: string): boolean {
    const content = contentOf(file)
    const known = this.read()[file]
    return content === null || known === ALLOWED || (content !== '' && known === content)
  }

  /** Allows every further change of the file. */
  allow(file: string): void {
    this.store(file, ALLOWED)
  }

  /** The files for which the person has allowed every change. */
  allowed(): string[] {
    return Object.entries(this.read()).flatMap(([file, known]) => (known === ALLOWED ? file : []))
  }

  /** Returns false if the person has not allowed the file. */
  forget(file: string): boolean {
    if (!this.allowed().includes(file)) return false
    const { [file]: _, ...others } = this.read()
    this.settings.set(KEY, JSON.stringify(others))
    return true
  }

  /** Remembers the content with which unwatched work has left one of these files. */
  remember(file: string): void {
    const content = contentOf(file)
    if (content && this.read()[file] !== ALLOWED) this.store(file, content)
  }

  private read(): Record<string, unknown> {
    return fields(this.settings.getJson(KEY))
  }

  private store(file: string, content: string): void {
    const { [file]: _, ...others } = this.read()
    const files = [...Object.entries(others), [file, content]].slice(-MOST_FILES)
    try {
      this.settings.set(KEY, JSON.stringify(Object.fromEntries(files)))
    } catch {
      // The disk may be full. The next change of the file then needs approval.
    }
  }
}
