import { statSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import type { Industry, IndustrySearch } from '@pelmoria/contract'
import { errorText } from '../../core'
import { INDUSTRY_FILE_COPY as COPY } from '../texts'
import { BUILT_IN_ROWS } from './built-in-rows'
import { type Industries, IndustryTable } from './industry-table'
import { publishedRows } from './published-rows'

/** The size limit for the table's file. The published one is far smaller. */
const MAX_BYTES = 8 * 1024 * 1024

/** The industry table in use: the published one if the person has put it at `file`, else the built-in rows. */
export class IndustryFile implements Industries {
  private readonly builtIn = new IndustryTable(BUILT_IN_ROWS)
  private published?: IndustryTable
  private problem?: string
  /** The version of the file that was read last. */
  private version?: string
  private reading = Promise.resolve()

  constructor(private readonly file: string) {}

  /** Reads the file if it was added, removed or changed, so that no restart is needed. */
  refresh(): Promise<void> {
    this.reading = this.reading
      .then(() => this.readIfChanged())
      .catch((error) => {
        this.published = undefined
        this.problem = COPY.refused(errorText(error))
      })
    return this.reading
  }

  industry(code: string): Industry | undefined {
    return (this.published ?? this.builtIn).industry(code)
  }

  search(query: string): IndustrySearch {
    const { published, builtIn, file, problem } = this
    if (published) return { items: published.searchIndustries(query) }
    return { items: builtIn.searchIndustries(query), partial: true, file, ...(problem && { problem }) }
  }

  private async readIfChanged(): Promise<void> {
    const stats = statSync(this.file, { throwIfNoEntry: false })
    const version = stats ? `${stats.size} ${stats.ctimeMs}` : 'absent'
    if (version === this.version) return
    // An unreadable file is retried at the next use, an invalid one only after it has changed.
    this.version = undefined
    if (stats && (!stats.isFile() || stats.size > MAX_BYTES)) throw new Error(COPY.notTable)
    const bytes = stats && (await readFile(this.file))
    this.version = version
    this.published = bytes && new IndustryTable(await publishedRows(bytes))
    this.problem = undefined
  }
}
