import { columnsOf, lineSize } from './drawn-size'

/** A part of a Markdown text that means the same without the text around it. */
export interface Block {
  start: number
  /** The approximate number of elements that it renders. */
  size: number
  /** The language of a block that contains nothing but code. */
  lang?: string
}

export interface Blocks {
  blocks: Block[]
  /** The lines that define the targets of links such as "[text][name]", by name. Any block may refer to them. */
  definitions: Map<string, string>
  hasNotes: boolean
}

/** The number of elements that render the scroll box and the buttons of a code block or a table. */
const BOX_SIZE = 28

const FENCE = /^( *(?:(?:[*+-]|\d+[.)]) +)*)(`{3,}(?!.*`)|~{3,})(.*)$/
/** After a blank line, a line like this may still belong to the list or code above it. */
const MAY_CONTINUE = /^(\s|[*+-](\s|$)|\d+[.)](\s|$))/
const HTML = /^[\s>*+\-\d.)]*<(?=[a-z/!?])/i
/** HTML that may contain blank lines, with its end. */
const LONG_HTML: [start: RegExp, end: RegExp][] = [
  [/<(script|pre|style|textarea)(?=[\s>]|$)/i, /<\/(script|pre|style|textarea)>/i],
  [/<!--/, /-->/],
  [/<\?/, /\?>/],
  [/<!/, />/],
]
const DEFINITION =
  /^[\s>]*(?:(?:[*+-]|\d+[.)])\s+)*(\[((?!\^)(?:[^[\]\\]|\\.)+)\]:\s*(?:<[^<>]*>|[^\s<]\S*)(?:\s+(?:"[^"]*"|'[^']*'|\([^()]*\)))?)$/
const NOTE = /^[\s>*+\-\d.)]*\[\^[^\]]+\]:/

export const sizeOf = (blocks: readonly Block[]): number => blocks.reduce((sum, { size }) => sum + size, 0)

/** The approximate number of elements that a text renders. */
export const renderedSize = (text: string): number => sizeOf(blocksOf(text).blocks)

/** Collects the definitions of a text, which is given line by line. */
const definitionReader = () => {
  const definitions: Blocks['definitions'] = new Map()
  let hasNotes = false
  /** The previous line, if it ends with "]:". The target of its definition may be in the current line. */
  let unfinishedLine = ''
  return {
    read(line: string): void {
      if (!unfinishedLine && !line.includes(']:')) return
      const [, definition, label = ''] = DEFINITION.exec(unfinishedLine + line) ?? []
      const key = label.toLowerCase()
      if (definition && !definitions.has(key)) definitions.set(key, definition)
      unfinishedLine = line.endsWith(']:') ? `${line} ` : ''
      hasNotes ||= NOTE.test(line)
    },
    found: () => ({ definitions, hasNotes }),
  }
}

/** Splits a text into blocks, line by line. Where the structure is unclear, the rest of the text stays one block. */
export const blocksOf = (text: string): Blocks => {
  let block: Block = { start: 0, size: 0 }
  const blocks = [block]
  const definitions = definitionReader()
  /** The open code block: its indentation and the marks that close it. */
  let fence: { indent: number; marks: string } | undefined
  /** The end of the current HTML: its closing mark, or a blank line. Undefined outside HTML. */
  let html: RegExp | undefined
  /** The number of columns of the current table; 0 outside a table. */
  let columns = 0
  let [offset, afterBlank, afterCode, inDoubt] = [0, false, false, false]

  const startBlock = (lang?: string) => {
    block = { start: offset, size: 0, lang }
    if (offset === 0) blocks.pop() // replaces the empty first block
    blocks.push(block)
  }
  for (const raw of text.split('\n')) {
    const line = raw.trimEnd()
    const [, before = '', marks, after = ''] = (line.length > 2 && FENCE.exec(line)) || []
    if (fence && !inDoubt) {
      const { indent } = fence
      const closes = marks?.startsWith(fence.marks) && !after && /^ *$/.test(before)
      // A fence in a list or quote also ends where the list or quote ends, which only the parser can tell.
      if (line && line.search(/\S/) < indent) inDoubt = true
      else if (closes && before.length < indent + 4) {
        inDoubt = indent > 0 && before.length !== indent
        afterCode = block.lang !== undefined
        fence = undefined
      }
      block.size += inDoubt ? lineSize(raw) : 1
    } else {
      const canStartBlock = line !== '' && !html && !inDoubt
      if (canStartBlock && marks && before === '') startBlock(/^\S*/.exec(after.trim())?.[0])
      else if (canStartBlock && (afterCode || (afterBlank && !MAY_CONTINUE.test(line)))) startBlock()
      if (line) afterCode = false
      if (marks) block.size += BOX_SIZE
      if (canStartBlock && marks) fence = { indent: before.length, marks }
      else if (marks && html) inDoubt = true
      if (canStartBlock && HTML.test(line)) html = LONG_HTML.find(([start]) => start.test(line))?.[1] ?? /^$/
      if (html?.test(line)) html = undefined

      definitions.read(line)
      if (columnsOf(line) > 0) block.size += BOX_SIZE
      columns = /^[\s>]*$/.test(line) ? 0 : Math.max(columns, columnsOf(line))
      block.size += lineSize(raw) + columns
    }
    afterBlank = /^[ \t\r]*$/.test(raw)
    offset += raw.length + 1
  }
  return { blocks, ...definitions.found() }
}
