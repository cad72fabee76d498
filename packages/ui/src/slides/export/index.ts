export { ExportBand } from './export-band'
export { ExportHtmlRow } from './export-html-row'
export { useHtmlExport } from './use-html-export'
