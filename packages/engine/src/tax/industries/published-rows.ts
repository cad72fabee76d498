// Parses the tax service's file of industry codes. Any doubtful value makes the whole file invalid, so that no rate is
// guessed.
import { isUtf8 } from 'node:buffer'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { clip, oneLine } from '../../core'
import { INDUSTRY_FILE_COPY as COPY } from '../texts'
import { BUILT_IN_ROWS } from './built-in-rows'
import { type IndustryRow, PERSONAL_SERVICES, RATES_YEAR, SECTIONS } from './industry-row'

/** The expected headings, without white space, since some of the file's headings contain line breaks. */
const HEADINGS =
  '귀속연도,업종코드,업태명,중분류,세분류,세세분류,적용기준내용,단순경비율(일반율),단순경비율(초과율),기준경비율(일반율)'
const COLUMNS = HEADINGS.split(',').length
const DETAIL_MAX = 200
const ROWS_PER_TURN = 200

const decode = async (bytes: Buffer): Promise<string> => {
  if (isUtf8(bytes)) return new TextDecoder().decode(bytes)
  // Node's own decoder knows only half of the Korean letters, and returns wrong ones for the others.
  const text = (await import('iconv-lite')).default.decode(bytes, 'cp949')
  if (text.includes('\uFFFD')) throw new Error(COPY.encoding)
  return text
}

/** The records of a CSV text. Each run of white space in a field becomes one blank. */
function* csvRecords(text: string): Generator<string[]> {
  const field = /(?:"([^"]*(?:""[^"]*)*)"|([^",\r\n]*))(,|\r?\n|$)/y
  while (field.lastIndex < text.length) {
    const record: string[] = []
    for (let end = ','; end === ','; ) {
      const match = field.exec(text)
      if (!match) throw new Error(COPY.notTable)
      record.push(oneLine(match[1]?.replaceAll('""', '"') ?? match[2] ?? '').trim())
      end = match[3] ?? ''
    }
    yield record
  }
}

const toRow = (record: string[], number: number): IndustryRow => {
  // The single letters are the fields of `IndustryRow`.
  const [year = '', c = '', s = '', m = '', b = '', n = '', d = '', simple, over, standard] = record
  const broken = () => new Error(COPY.badRow(number))
  const percent = (text = '') => {
    if (!/^\d{1,2}(\.\d0*)?$/.test(text)) throw broken()
    return Number(text)
  }
  if (record.length !== COLUMNS || !/^\d{4}$/.test(year) || !/^\d{6}$/.test(c) || !m || !b || !n)
    throw broken()
  if (Number(year) !== RATES_YEAR) throw new Error(COPY.otherYear(year, RATES_YEAR))
  if (!SECTIONS.has(s)) throw new Error(COPY.badSection(number, clip(s, DETAIL_MAX)))
  // The column has a value in every row, but only freelancers have a second rate.
  const second = m === PERSONAL_SERVICES ? percent(over) : null
  return { c, n, s, m, b, d: clip(d, DETAIL_MAX), r: [percent(simple), second, percent(standard)] }
}

/** The file's rows in code order. Throws with the reason when it is not the published table. */
export const publishedRows = async (bytes: Buffer): Promise<IndustryRow[]> => {
  const records = csvRecords(await decode(bytes))
  if (String(records.next().value).replace(/\s/g, '') !== HEADINGS) throw new Error(COPY.notTable)

  const rows = new Map<string, IndustryRow>()
  let number = 1
  for (const record of records) {
    if (++number % ROWS_PER_TURN === 0) await nextTurn()
    if (record.every((field) => field === '')) continue
    const row = toRow(record, number)
    if (rows.has(row.c)) throw new Error(COPY.twice(row.c))
    rows.set(row.c, row)
  }
  // A truncated file could lack the industry of a stored profile.
  const missing = BUILT_IN_ROWS.find(({ c }) => !rows.has(c))
  if (missing) throw new Error(COPY.lacks(missing.c))
  return [...rows.values()].sort((a, b) => Number(a.c) - Number(b.c))
}
