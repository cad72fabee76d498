// LibreOffice opens our exported workbook and recalculates it. That checks both the export and our formula engine.
import { execFile } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import { writeFiles } from '@pelmoria/engine/testing/mod-files'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { sheetToXlsx } from '@pelmoria/ui/src/sheets/export/xlsx'
import { FUNCS } from '@pelmoria/ui/src/sheets/formula/functions'
import { sheetOf, valuesOf } from '@pelmoria/ui/testing/sheet-files'
import { expect } from 'vitest'
import { DATA_TAB, randomFormulas } from './support/random-formulas'

const test = testWith('localc')

const ALWAYS_RECALCULATE = `<oor:items xmlns:oor="http://openoffice.org/2001/registry">
<item oor:path="/org.openoffice.Office.Calc/Formula/Load"><prop oor:name="OOXMLRecalcMode"><value>0</value></prop></item>
</oor:items>`
/** Export options of LibreOffice: tabs between the fields, UTF-8, English, raw values instead of displayed ones. */
const AS_TEXT = 'csv:Text - txt - csv (StarCalc):9,34,76,1,,1033,false,true,false'

/** Has LibreOffice recalculate the workbook. Returns the first tab's lines, each as an array of fields. */
const recalculated = async (workbook: Uint8Array): Promise<string[][]> => {
  const folder = tempFolder()
  writeFiles(folder, { 'profile/user/registrymodifications.xcu': ALWAYS_RECALCULATE })
  writeFileSync(path.join(folder, 'book.xlsx'), workbook)
  const profile = `-env:UserInstallation=${pathToFileURL(path.join(folder, 'profile'))}`
  await promisify(execFile)('localc', [profile, '--headless', '--convert-to', AS_TEXT, 'book.xlsx'], {
    cwd: folder,
    env: { ...process.env, HOME: folder, LC_ALL: 'C.UTF-8' },
  })
  const unquoted = (field: string) => field.replace(/^"(.*)"$/, '$1').replaceAll('""', '"')
  return readFileSync(path.join(folder, 'book.csv'), 'utf8')
    .split('\n')
    .map((line) => line.split('\t').map(unquoted))
}

const agree = (ours: unknown, theirs = ''): boolean => {
  if (typeof ours === 'boolean') return (ours ? ['TRUE', '1'] : ['FALSE', '0']).includes(theirs)
  if (typeof ours !== 'number') return ours === theirs
  // LibreOffice gives a result the format of its operands, so some are percentages.
  const number = theirs.endsWith('%') ? Number(theirs.slice(0, -1)) / 100 : Number.parseFloat(theirs)
  return Math.abs(number - ours) <= 1e-10 * Math.max(1, Math.abs(ours))
}

test('2,000 random formulas have the values that LibreOffice computes', async () => {
  const formulas = randomFormulas(2000, 20_261_226)
  for (const name of [...FUNCS.keys(), 'IF', 'IFERROR', 'VLOOKUP'])
    expect(
      formulas.filter((formula) => new RegExp(`\\b${name}\\(`).test(formula)).length,
      name,
    ).toBeGreaterThan(20)
  const refs = formulas.map((_, row) => `A${row + 1}`)
  const cells = Object.fromEntries(refs.map((ref, row) => [ref, formulas[row]]))
  // Only our engine counts a single blank cell as 0. The different result shows that LibreOffice has recalculated, and
  // not just read the stored values.
  const sheet = sheetOf({ cells: { ...cells, B1: '=AVERAGE(4,C1)' } }, DATA_TAB)

  const lines = await recalculated(sheetToXlsx(sheet))
  const [average, ...values] = valuesOf(sheet, 'B1', ...refs)
  expect([average, lines[0]?.[1]]).toEqual([2, '4'])
  const results = values.map((ours, row) => ({ formula: formulas[row], ours, theirs: lines[row]?.[0] }))
  expect(results.filter(({ ours, theirs }) => !agree(ours, theirs))).toEqual([])
  expect(values.filter((value) => String(value).startsWith('#')).length).toBeLessThan(300)
})
