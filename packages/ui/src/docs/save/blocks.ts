import remarkParse from 'remark-parse'
import remarkStringify from 'remark-stringify'
import { type Pluggable, unified } from 'unified'
import { DOC_SYNTAX, STRINGIFY } from '../markdown-settings'

/** One top-level block of a Markdown text. The blank lines around it belong to no block. */
export interface DocBlock {
  raw: string
  /** Its normalised form, worked out when it is read. */
  readonly key: string
  start: number
  end: number
  type: string
}

const MOST_KEYS = 2000

export const markdown = unified()
  .use(remarkParse)
  .use(remarkStringify, STRINGIFY)
  .use(DOC_SYNTAX.map(({ plugin, options }): Pluggable => [plugin, options]))
  .freeze()

const keys = new Map<string, string>()

/** A block as the shared settings write it. */
export const normal = (raw: string): string => {
  let key = keys.get(raw)
  if (key === undefined) {
    key = String(markdown.processSync(raw)).trim()
    if (keys.size > MOST_KEYS) keys.clear()
    keys.set(raw, key)
  }
  return key
}

/** The parser's offset lies behind a first line's indentation, which the further lines of a list are measured by. */
const withIndentation = (text: string, offset: number): number => {
  let start = offset
  while (text[start - 1] === ' ' || text[start - 1] === '\t') start--
  return start
}

/** The text must not begin with a byte-order mark, which the parser's offsets do not count. */
export const blocks = (text: string): DocBlock[] =>
  markdown.parse(text).children.flatMap(({ type, position }, k, nodes) => {
    const [offset, end] = [position?.start.offset, position?.end.offset]
    if (offset === undefined || end === undefined) return []
    // An underlined heading right below a definition is said to begin where that does.
    const previousEnd = nodes[k - 1]?.position?.end.offset ?? 0
    const start = offset < previousEnd ? text.indexOf('\n', previousEnd) + 1 : withIndentation(text, offset)
    const raw = text.slice(start, end)
    return {
      raw,
      get key() {
        return normal(raw)
      },
      start,
      end,
      type,
    }
  })
