import { clamp, type Fields, isRecord, parseJson, workText } from '@pelmoria/contract'
import { type Area, type Cell, parseRef, rangeCells, refName } from '../formula/refs'
import { SHEET_COPY } from '../texts'
import { type CellFormat, formatOf } from './cell-format'

export const MAX_TABS = 20
export const MAX_COLS = 52
export const MAX_ROWS = 2000
export const MAX_TAB_NAME = 40
/** The default width of a column in pixels. */
export const COLUMN_WIDTH = 96
const MAX_TITLE = 120
const MAX_CELL_TEXT = 10_000
const MAX_CHOICES = 100

export type StoredValue = number | string | boolean | null

export interface StoredCell extends Cell {
  value: StoredValue
}

/** Values by their range, such as "A1:B2" in upper case, in the order of the file. */
type ByRange<T> = Map<string, { area: Area; value: T }>

export interface TabRecord {
  name: string
  /** The cells in the grid, by name such as "B2", in the order of the file. */
  cells: Map<string, StoredCell>
  /** The cells beyond the maximum size of the grid. They are neither shown nor computed. */
  outsideGrid: Map<string, StoredCell>
  format: ByRange<CellFormat>
  options: ByRange<string[]>
  /** Pixels by column letters. */
  widths: Map<string, number>
  /** The tab's object in `SheetFile.json`. */
  json: Fields
}

export type SheetJson = Fields & { tabs: unknown[] }

/** A sheet file as the screens show it, limited in size. */
export interface SheetFile {
  title: string
  tabs: [TabRecord, ...TabRecord[]]
  /** The whole file. Edits are applied to this, so that a save preserves what is not shown. */
  json: SheetJson
}

export interface UnreadableSheet {
  error: string
}

export const unreadableSheet = (read: SheetFile | UnreadableSheet): read is UnreadableSheet => 'error' in read

export const parseSheet = (text: string): SheetFile | UnreadableSheet => {
  const json = parseJson(text)
  if (json === undefined) return { error: SHEET_COPY.notJson }
  return isRecord(json) ? readSheet(json) : { error: SHEET_COPY.notObject }
}

export const serializeSheet = ({ json }: SheetFile): string => workText(json)

export const emptySheet = (title: string): SheetFile => readSheet({ title })

export const emptyTab = (name: string): Fields => ({ name, cells: {}, format: {}, options: {}, widths: {} })

export const readSheet = (file: Fields): SheetFile => {
  const json = withTabs(file)
  const tabs: TabRecord[] = []
  for (const tab of json.tabs.filter(isRecord).slice(0, MAX_TABS))
    tabs.push(readTab(tab, freeTabName(tab.name, tabs)))
  return { title: cutText(json.title, MAX_TITLE), tabs: tabs as SheetFile['tabs'], json }
}

/** A name for a new tab that differs from those of the `earlier` ones. */
export const freeTabName = (wanted: unknown, earlier: TabRecord[]): string => {
  let name = cutText(wanted, MAX_TAB_NAME) || SHEET_COPY.tabName(earlier.length + 1)
  while (earlier.some((tab) => tab.name === name)) name += ' (2)'
  return name
}

export const columnWidth = (pixels: number): number => clamp(Math.round(pixels), 40, 600)

export const entriesOf = (value: unknown): [string, unknown][] =>
  isRecord(value) ? Object.entries(value) : []

/** Converts the older format, in which the file itself is the only tab. Ensures that there is at least one tab. */
const withTabs = ({ cells, format, options, widths, ...file }: Fields): SheetJson => {
  const tabs: unknown[] = Array.isArray(file.tabs) ? file.tabs : []
  if (tabs.some(isRecord)) return { ...file, tabs }
  const name = SHEET_COPY.tabName(1)
  const isOlder = cells !== undefined && !Array.isArray(file.tabs)
  return { ...file, tabs: [isOlder ? { name, cells, format, options, widths } : emptyTab(name), ...tabs] }
}

const cutText = (value: unknown, limit: number) =>
  typeof value === 'string' ? value.trim().slice(0, limit) : ''

const readTab = (json: Fields, name: string): TabRecord => {
  const outsideGrid: TabRecord['outsideGrid'] = new Map()
  return {
    name,
    cells: readCells(json.cells, outsideGrid),
    outsideGrid,
    format: readRanges(json.format, formatOf),
    options: readRanges(json.options, readChoices),
    widths: readWidths(json.widths),
    json,
  }
}

/** Cells beyond the maximum size of the grid go to `outsideGrid`. */
export const readCells = (
  json: unknown,
  outsideGrid: TabRecord['outsideGrid'] = new Map(),
): TabRecord['cells'] => {
  const cells: TabRecord['cells'] = new Map()
  for (const [key, entry] of entriesOf(json)) {
    const cell = parseRef(key)
    const value = readValue(isRecord(entry) ? (entry.v ?? entry.value ?? null) : entry)
    if (!cell || value === undefined) continue
    if (cell.col < MAX_COLS && cell.row < MAX_ROWS) cells.set(refName(cell), { ...cell, value })
    else if (value !== null && value !== '') outsideGrid.set(refName(cell), { ...cell, value })
  }
  return cells
}

const readValue = (value: unknown): StoredValue | undefined => {
  if (typeof value === 'string') return value.slice(0, MAX_CELL_TEXT)
  return value === null || typeof value === 'boolean' || isFiniteNumber(value) ? value : undefined
}

const readRanges = <T>(json: unknown, read: (entry: unknown) => T | undefined): ByRange<T> => {
  const ranges: ByRange<T> = new Map()
  for (const [key, entry] of entriesOf(json)) {
    const area = rangeCells(key)
    const value = read(entry)
    if (area && value) ranges.set(key.toUpperCase(), { area, value })
  }
  return ranges
}

const readChoices = (list: unknown): string[] | undefined =>
  Array.isArray(list)
    ? list
        .filter((choice) => typeof choice === 'string' || typeof choice === 'number')
        .slice(0, MAX_CHOICES)
        .map(String)
    : undefined

const readWidths = (json: unknown): TabRecord['widths'] => {
  const widths: TabRecord['widths'] = new Map()
  for (const [key, width] of entriesOf(json))
    if (/^[a-z]{1,2}$/i.test(key) && isFiniteNumber(width)) widths.set(key.toUpperCase(), columnWidth(width))
  return widths
}

const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value)
