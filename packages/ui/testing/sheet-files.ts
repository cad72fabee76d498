import { computeSheet } from '../src/sheets/file/compute-sheet'
import { readSheet, type SheetFile } from '../src/sheets/file/sheet-file'
import { type Cell, parseRef } from '../src/sheets/formula/refs'
import { isError } from '../src/sheets/formula/values'

export const sheetOf = (...tabs: object[]): SheetFile => readSheet({ tabs })

export const cellOf = (ref: string) => parseRef(ref) as Cell

/** The computed values of cells in the first tab, an error as its code. */
export const valuesOf = (sheet: SheetFile, ...refs: string[]) => {
  const valueAt = computeSheet(sheet).get(sheet.tabs[0].name)
  return refs.map(cellOf).map(({ col, row }) => {
    const value = valueAt?.(col, row) ?? null
    return isError(value) ? value.error : value
  })
}
