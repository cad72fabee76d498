/*
 * Reads the small part of YAML that the front matter of skills needs. Lines are first grouped
 * under their top-level key, then each group becomes one text value: a block, a plain text or a
 * quoted text. Lists and nested maps are left out.
 */
import { parseJson } from '@pelmoria/contract'

const KEY_LINE = /^([\w-]+):(?:\s(.*))?$/
const BLOCK = /^[|>][+-]?\d*$/
const NESTED = /^\s+(?:-\s|[\w-]+:(?:\s|$))/

/** The text values in the YAML front matter of a Markdown file; undefined when there is none. */
export const frontmatter = (text: string): Map<string, string> | undefined => {
  const [first, ...lines] = text.replace(/^\ufeff/, '').split(/\r\n|\r|\n/)
  const end = lines.findIndex((line) => /^(?:---|\.\.\.)\s*$/.test(line))
  if (first?.trim() !== '---' || end < 0) return undefined

  const entries: { key: string; value: string; more: string[] }[] = []
  let open: string[] | undefined
  for (const line of lines.slice(0, end)) {
    const [, key, value = ''] = KEY_LINE.exec(line) ?? []
    if (key) {
      open = []
      // Shares the `more` array with `open`, so indented and blank lines that follow still reach
      // this entry.
      entries.push({ key, value: value.trim(), more: open })
    } else if (/^\S/.test(line)) open = undefined
    else open?.push(line)
  }

  const values = new Map<string, string>()
  for (const { key, value, more } of entries) {
    // Drops trailing blank lines; `findLastIndex` gives -1 when no line has text, which leaves an
    // empty list.
    const read = readValue(value, more.slice(0, more.findLastIndex((line) => line.trim()) + 1))
    if (read !== undefined) values.set(key, read)
  }
  return values
}

const readValue = (written: string, more: string[]): string | undefined => {
  const value = /^["']/.test(written) ? written : written.replace(/\s#.*$/, '').trim()
  if (BLOCK.test(value)) return value.startsWith('|') ? unindent(more) : fold(unindent(more))
  if (value === '' && more.some((line) => NESTED.test(line))) return undefined
  return unquote([value, ...more.map((line) => line.trim())].filter(Boolean).join(' '))
}

const unindent = (lines: string[]): string => {
  // Blank lines don't count towards the indent. With nothing but blank lines it stays infinite,
  // and `slice` then returns empty texts.
  const indent = lines.reduce(
    (least, line) => (line.trim() ? Math.min(least, line.search(/\S/)) : least),
    Number.POSITIVE_INFINITY,
  )
  return lines.map((line) => line.slice(indent)).join('\n')
}

const fold = (text: string): string => text.replace(/(?<=[^\n])\n(?=[^\n])/g, ' ').replaceAll('\n\n', '\n')

const unquote = (text: string): string => {
  // A lone quote character is no pair, hence the length check.
  const quote = text.length > 1 && text[0] === text.at(-1) ? text[0] : undefined
  if (quote === "'") return text.slice(1, -1).replaceAll("''", "'")
  return quote === '"' ? String(parseJson(text) ?? text.slice(1, -1)) : text
}
