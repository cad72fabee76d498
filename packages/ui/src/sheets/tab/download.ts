/*
 * Turns a sheet into a download named after its title: one tab as CSV, or the sheet as XLSX.
 */
import { saveBlob } from '../../attachments'
import { tabToCsv } from '../export/csv'
import { sheetToXlsx, XLSX_TYPE } from '../export/xlsx'
import type { SheetFile } from '../file/sheet-file'

/**
 * Windows forbids these characters in file names. Each becomes a space, so `a/b:c` gives `a b c`.
 */
const safeFileName = (title: string) => title.replace(/[\\/:*?"<>|]/g, ' ')

/** The byte order mark tells spreadsheet programs that the text is UTF-8. */
export const downloadCsv = (title: string, sheet: SheetFile, tabName: string): void =>
  saveBlob(
    new Blob([`\uFEFF${tabToCsv(sheet, tabName)}`], { type: 'text/csv;charset=utf-8' }),
    `${safeFileName(title)}.csv`,
  )

export const downloadXlsx = (title: string, sheet: SheetFile): void =>
  saveBlob(new Blob([sheetToXlsx(sheet)], { type: XLSX_TYPE }), `${safeFileName(title)}.xlsx`)
