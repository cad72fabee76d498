import {
  isValidSecretNote,
  loginOrigin,
  parseUrl,
  type SecretInput,
  secretInputProblems,
  secretNameProblem,
  suggestName,
  type VaultItemView,
} from '@pelmoria/contract'
import { type Column, findColumns } from './columns'
import { parseCsv } from './parse-csv'
import { IMPORT_COPY } from './texts'

export const IMPORT_MAX_SIZE = 2_097_152
const MAX_RECORDS = 2000

interface NewRow {
  /** The number of the record. The header is 1. */
  line: number
  status: 'new'
  origin: string
  username: string
  name: string
  password: string
  note?: string
}

interface SkippedRow {
  line: number
  status: 'skip'
  origin?: string
  username?: string
  why: string
}

export type ImportRow = NewRow | SkippedRow
export type ImportPlan = { rows: ImportRow[] } | { why: string }

/**
 * The https origin of a site cell, or of its first site if there are several. In "host:8080", "host" is not a scheme.
 */
export const originOf = (cell: string): string | null => {
  const site = cell.trim().replace(/,.*/s, '')
  const url = parseUrl(/^[a-z][a-z0-9+.-]*:(?!\d)/i.test(site) ? site : `https://${site}`)
  return url && !url.username && !url.password ? loginOrigin(url.origin) : null
}

export const importInput = ({ name, note, origin, username, password }: NewRow): SecretInput => ({
  name,
  kind: 'login',
  ...(note && { note }),
  origins: [origin],
  fields: [
    { name: 'username', type: 'text', value: username },
    { name: 'password', type: 'text', value: password },
  ],
})

export const storedLogin = (kept: readonly VaultItemView[], origin: string, username: string) =>
  kept.find(
    ({ origins, fields }) =>
      origins?.includes(origin) && fields.some(({ name, text }) => name === 'username' && text === username),
  )

/** Decides what happens to each record of a password export. A stored login is never overwritten. */
export const planImport = (text: string, stored: readonly VaultItemView[]): ImportPlan => {
  if (text.length > IMPORT_MAX_SIZE) return { why: IMPORT_COPY.tooBig }
  if (text.includes('\uFFFD')) return { why: IMPORT_COPY.encoding }
  const parsed = parseCsv(text)
  if (!parsed) return { why: IMPORT_COPY.quote }
  const [header, ...records] = parsed
  if (!header || records.length === 0) return { why: IMPORT_COPY.noRows }
  if (records.length > MAX_RECORDS) return { why: IMPORT_COPY.tooMany }
  const columns = findColumns(header)
  if ('why' in columns) return columns

  const taken = new Set(stored.map(({ name }) => name))
  const firstLines = new Map<string, number>()

  const planRow = (record: string[], line: number): ImportRow => {
    const skip = (why: string, known?: Pick<SkippedRow, 'origin' | 'username'>): SkippedRow => ({
      line,
      status: 'skip',
      ...known,
      why,
    })
    const cell = (column: Column) => record[columns.get(column) ?? -1] ?? ''
    if (record.length !== header.length) return skip(IMPORT_COPY.cells)
    if (!cell('site').trim()) return skip(IMPORT_COPY.noSite)
    const origin = originOf(cell('site'))
    if (!origin) return skip(IMPORT_COPY.notHttps)
    const username = cell('username').trim()
    if (!username) return skip(IMPORT_COPY.noUser, { origin })
    const login = { origin, username }
    const password = cell('password')
    if (!password) return skip(IMPORT_COPY.noPassword, login)

    const existing = storedLogin(stored, origin, username)
    if (existing) return skip(IMPORT_COPY.kept(existing.name), login)
    const first = firstLines.get(`${origin} ${username}`)
    if (first) return skip(IMPORT_COPY.dup(first), login)
    firstLines.set(`${origin} ${username}`, line)

    const given = cell('name').trim().toLowerCase()
    const name = secretNameProblem(given) || taken.has(given) ? suggestName(origin, taken) : given
    const note = cell('note').trim()
    const row: NewRow = {
      line,
      status: 'new',
      ...login,
      name,
      password,
      ...(isValidSecretNote(note) && { note }),
    }
    const [problem] = secretInputProblems(importInput(row), true)
    if (problem) return skip(problem, login)
    taken.add(name)
    return row
  }
  return { rows: records.map((record, at) => planRow(record, at + 2)) }
}
