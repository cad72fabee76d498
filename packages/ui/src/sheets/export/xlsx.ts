/*
 * Turns a sheet into the bytes of an .xlsx file: it computes the values, settles the tab names,
 * builds the XML parts and packs them into one ZIP archive. The worksheets are built before the
 * styles part, since building them fills the Styles object that this part writes out. The order of
 * the tabs ties the parts together: the first tab becomes sheet1.xml, with sheetId 1 and rId1.
 */
import { computeSheet } from '../file/compute-sheet'
import type { SheetFile } from '../file/sheet-file'
import { exceedsLimits } from '../file/tab-queries'
import { cellsRead } from './cells-read'
import { sheetNames } from './sheet-names'
import { Styles } from './styles'
import { worksheet } from './worksheet'
import { element } from './xml'
import { type ZipEntry, zipStore } from './zip-store'

/**
 * Namespaces are identifiers that programs compare character by character; nothing is loaded from
 * them.
 */
const SCHEMAS = 'http://schemas.openxmlformats.org'
const MAIN = `${SCHEMAS}/spreadsheetml/2006/main`
const RELATIONSHIPS = `${SCHEMAS}/officeDocument/2006/relationships`
const SPREADSHEET = 'application/vnd.openxmlformats-officedocument.spreadsheetml'

export const XLSX_TYPE = `${SPREADSHEET}.sheet`

/**
 * Exports the tabs of a sheet as a workbook, with formulas and their results. Cells outside the grid are included.
 * Since we cannot compute with those, such a workbook has no results.
 */
export const sheetToXlsx = (sheet: SheetFile): Uint8Array<ArrayBuffer> => {
  const values = exceedsLimits(sheet) ? undefined : computeSheet(sheet)
  const names = sheetNames(sheet.tabs.map(({ name }) => name))
  // Keyed in lower case, so that a formula finds a tab however it spells the case. If two tabs
  // differ only in case, the later one wins, as in computeSheet.
  const renamed = new Map(sheet.tabs.map(({ name }, at) => [name.toLowerCase(), names[at] ?? name]))
  const paths = sheet.tabs.map((_, at) => `worksheets/sheet${at + 1}.xml`)
  const styles = new Styles()
  const isRead = cellsRead(sheet.tabs)
  // The values are looked up by the tab's own name, not by its name in the workbook.
  const worksheets = sheet.tabs.map((tab, at) =>
    part(
      `xl/${paths[at]}`,
      element('worksheet', { xmlns: MAIN }, worksheet(tab, values?.get(tab.name), styles, renamed, isRead)),
    ),
  )
  // The worksheets come first in the workbook's relationships, so that their ids match those in
  // workbook(). The styles take the next id: rId3 for two tabs.
  return zipStore([
    part('[Content_Types].xml', contentTypes(paths)),
    part('_rels/.rels', relationships([{ type: 'officeDocument', target: 'xl/workbook.xml' }])),
    part('xl/workbook.xml', workbook(names)),
    part(
      'xl/_rels/workbook.xml.rels',
      relationships([
        ...paths.map((target) => ({ type: 'worksheet', target })),
        { type: 'styles', target: 'styles.xml' },
      ]),
    ),
    part('xl/styles.xml', element('styleSheet', { xmlns: MAIN }, styles.toXml())),
    ...worksheets,
  ])
}

const part = (name: string, xml: string): ZipEntry => ({
  name,
  bytes: new TextEncoder().encode(`<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n${xml}`),
})

const contentTypes = (worksheets: string[]) => {
  // Part names start at the root of the package, hence the "/xl/". The targets in the workbook's
  // relationships are relative to the xl folder instead.
  const override = (path: string, type: string) =>
    element('Override', { PartName: `/xl/${path}`, ContentType: `${SPREADSHEET}.${type}+xml` })
  return element(
    'Types',
    { xmlns: `${SCHEMAS}/package/2006/content-types` },
    element('Default', {
      Extension: 'rels',
      ContentType: 'application/vnd.openxmlformats-package.relationships+xml',
    }),
    element('Default', { Extension: 'xml', ContentType: 'application/xml' }),
    override('workbook.xml', 'sheet.main'),
    worksheets.map((path) => override(path, 'worksheet')),
    override('styles.xml', 'styles'),
  )
}

/**
 * Ids count from rId1 in the order of the links, so reordering them changes which part an id
 * means.
 */
const relationships = (links: { type: string; target: string }[]) =>
  element(
    'Relationships',
    { xmlns: `${SCHEMAS}/package/2006/relationships` },
    links.map(({ type, target }, at) =>
      element('Relationship', { Id: `rId${at + 1}`, Type: `${RELATIONSHIPS}/${type}`, Target: target }),
    ),
  )

const workbook = (names: string[]) => {
  const sheets = names.map((name, at) => element('sheet', { name, sheetId: at + 1, 'r:id': `rId${at + 1}` }))
  // fullCalcOnLoad asks the program to compute all formulas when it opens the file, which also
  // fills in results that were not exported.
  return element(
    'workbook',
    { xmlns: MAIN, 'xmlns:r': RELATIONSHIPS },
    element('sheets', {}, sheets),
    element('calcPr', { fullCalcOnLoad: 1 }),
  )
}
