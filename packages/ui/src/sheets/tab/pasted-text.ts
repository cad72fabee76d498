import { tableGrid } from '../../kit'

/** Joins cells to a line of tab-separated text. */
const lineOf = (cells: string[]): string =>
  Array.from(cells, (text = '') => (/[\n"]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text)).join('\t')

const BLOCKS = /^(?:P|DIV|LI|UL|OL|H\d|BLOCKQUOTE|PRE)$/

const wordsOf = (node: Node): string => {
  if (node.nodeName === 'BR') return '\n'
  if (node.nodeType === Node.TEXT_NODE) return (node.nodeValue ?? '').replace(/\s+/g, ' ')
  const words = Array.from(node.childNodes, wordsOf).join('')
  return BLOCKS.test(node.nodeName) ? `\n${words}\n` : words
}

const linesOf = (node: Node): string[] =>
  wordsOf(node)
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)

const tableLines = ({ rows }: HTMLTableElement): string[] =>
  tableGrid([...rows]).map((cells) =>
    lineOf(Array.from(cells, (cell) => (cell ? linesOf(cell).join('\n') : ''))),
  )

const partLines = (part: Node): string[] => {
  const holdsTable = part instanceof Element && part.querySelector('table')
  if (holdsTable) return [...part.childNodes].flatMap(partLines)
  return part instanceof HTMLTableElement ? tableLines(part) : linesOf(part).map((line) => lineOf([line]))
}

/**
 * Text copied in another program, as tab-separated lines. If it contains an HTML table, this reads the table: the
 * browser's plain text leaves out blank cells and splits cells with several lines.
 */
export const pastedText = (data: Pick<DataTransfer, 'getData'>): string => {
  const text = data.getData('text/plain')
  const lines = text.replace(/\n$/, '').split('\n')
  const widths = new Set(lines.map((line) => line.split('\t').length))
  if (widths.size === 1 && !widths.has(1)) return text
  // Parsed in a separate document, which loads no pictures.
  const { body } = document.implementation.createHTMLDocument()
  // The default sanitizer also removes the text of "font" and "center" elements. Some phones lack this method.
  body.setHTML?.(data.getData('text/html'), { sanitizer: { removeElements: ['style', 'title'] } })
  return body.querySelector('table') ? partLines(body).join('\n') : text
}
