import { type Fields, fields, isRecord } from '@pelmoria/contract'
import type { Move } from '../formula/formula-at'
import { type Area, containsArea, movedArea, rangeCells, rangeName } from '../formula/refs'
import type { CellFormat } from './cell-format'
import { entriesOf, type TabRecord } from './sheet-file'

/**
 * A tab's "format" object after a change to one range. The range's entry moves to the end, since the last one wins
 * where entries overlap. But fields that later entries override must stay overridden: a field overridden in all cells
 * is dropped; one overridden in some stays at the old position, under another spelling of the range such as $A1:B2.
 */
export const withFormat = (tab: TabRecord, key: string, area: Area, change: CellFormat): Fields => {
  // Keys that differ only in case count as one entry, with the position of the first and the value of the last.
  const entries = new Map(entriesOf(tab.json.format).map(([range, entry]) => [spelling(range), entry]))
  const later = [...tab.format.values()].slice([...tab.format.keys()].indexOf(key) + 1)
  const spareKey = otherSpellings(area).find((spare) => !entries.has(spare))

  const moved: [string, unknown][] = []
  const staying: [string, unknown][] = []
  for (const field of entriesOf(entries.get(key))) {
    const replacing = later.filter((entry) => field[0] in entry.value && overlap(entry.area, area))
    if (field[0] in change || replacing.some((entry) => containsArea(entry.area, area))) continue
    if (replacing.length > 0 && spareKey) staying.push(field)
    else moved.push(field)
  }
  moved.push(...Object.entries(change).filter(([, value]) => value !== undefined))

  const result: [string, unknown][] = []
  const add = (range: string, fields: [string, unknown][]) => {
    if (fields.length > 0) result.push([range, Object.fromEntries(fields)])
  }
  for (const [range, entry] of entries) {
    const other = tab.format.get(range)?.area
    if (range === key) add(spareKey ?? key, staying)
    else if (other && isRecord(entry) && rangeName(other) === rangeName(area))
      add(
        range,
        Object.entries(entry).filter(([name]) => !(name in change)),
      )
    else result.push([range, entry])
  }
  add(key, moved)
  return Object.fromEntries(result)
}

/**
 * A tab's "format" object after cells were cut and pasted. Bold, colours and alignment move if their entry covers only
 * cut cells, and replace those at the new place. Number formats are moved by `formatsPasted`.
 */
export const formatAfterCut = (format: unknown, { cut, right, down }: Move): unknown => {
  const pasted = movedArea(cut, right, down)
  const result = new Map<string, unknown>()
  const looks: [range: string, look: Fields][] = []
  let isSame = true
  for (const [range, entry] of entriesOf(format)) {
    const area = rangeCells(range)
    const { num, ...look } = fields(entry)
    const isCut = area && containsArea(cut, area)
    const isReplaced = area && containsArea(pasted, area)
    if ((isCut || isReplaced) && Object.keys(look).length > 0) {
      isSame = false
      if (num !== undefined) result.set(range, { num })
      if (isCut) looks.push([rangeName(movedArea(area, right, down)), look])
    } else result.set(range, entry)
  }
  for (const [range, look] of looks) result.set(range, { ...fields(result.get(range)), ...look })
  return isSame ? format : Object.fromEntries(result)
}

const spelling = (key: string) => (rangeCells(key) ? key.toUpperCase() : key)

/** The same range with other keys: each corner A1 written as $A$1, $A1 or A$1. */
export const otherSpellings = (area: Area) =>
  ['$$$1$$$2', '$$$1$2', '$1$$$2'].map((corner) => rangeName(area).replace(/([A-Z]+)(\d+)/g, corner))

const overlap = (a: Area, b: Area) =>
  a.left <= b.right && b.left <= a.right && a.top <= b.bottom && b.top <= a.bottom
