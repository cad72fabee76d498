import type { Industry } from '@pelmoria/contract'
import { SEARCH_WORDS } from './built-in-rows'
import { type IndustryRow, PERSONAL_SERVICES, toIndustry } from './industry-row'

const SEARCH_MAX = 30

/** Finds an industry by its code. The ledger and the estimate need nothing else of the table. */
export interface Industries {
  industry(code: string): Industry | undefined
}

export class IndustryTable implements Industries {
  private readonly byCode
  private readonly entries

  /** The rows are in code order. */
  constructor(rows: readonly IndustryRow[]) {
    this.byCode = new Map(rows.map((row) => [row.c, row]))
    this.entries = rows.map((row) => {
      const name = `${row.n} ${row.b}`
      return { row, name, full: [name, row.m, row.s, row.d, SEARCH_WORDS.get(row.c)].join(' ') }
    })
  }

  industry(code: string): Industry | undefined {
    const row = this.byCode.get(code)
    return row && toIndustry(row)
  }

  /** Searches by the beginning of a code, or by words. */
  searchIndustries(query: string): Industry[] {
    const wanted = query.trim()
    if (wanted === '') return []
    const found = /^\d{2,6}$/.test(wanted)
      ? this.entries.filter(({ row }) => row.c.startsWith(wanted))
      : this.withWords(wanted.split(/\s+/))
    return found.slice(0, SEARCH_MAX).map(({ row }) => toIndustry(row))
  }

  /** Finds the industries that match all words: freelancers' codes first, then those with all words in the name. */
  private withWords(words: string[]) {
    const hasAll = (text: string) => words.every((word) => text.includes(word))
    return this.entries
      .filter(({ full }) => hasAll(full))
      .map(({ row, name }) => ({
        row,
        score: (row.m === PERSONAL_SERVICES ? 2 : 0) + (hasAll(name) ? 1 : 0),
      }))
      .sort((a, b) => b.score - a.score)
  }
}
