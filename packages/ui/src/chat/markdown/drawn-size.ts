/**
 * Markdown that cannot be cut, such as a list item, is shown as plain text if it has more rendered elements than this.
 */
export const MAX_UNCUT_SIZE = 1200

/** The characters of Markdown that may begin an element. */
const SIGNS = /\*+|_+|~+|`+|[![\]<&|\\@>]|[-+.)] |:\/\//g
const LETTERS_PER_ELEMENT = 10

/** List items that begin in the line of an outer one, as in "- - text". Each renders a list of its own. */
const INNER_ITEMS = /^\s*(?:[-*+]|\d{1,9}[.)])((?:\s+(?:[-*+]|\d{1,9}[.)]))+)\s+(?=[^-*\s])/
const INNER_ITEM_SIZE = 3

/** Letters that are not Latin, Korean, Japanese or Chinese. The browser takes several times as long to lay them out. */
const RARE_LETTERS = /[^\0-\u024f\u1100-\u11ff\u2000-\u206f\u3000-\u9fff\uac00-\ud7af]/g
const RARE_LETTERS_PER_ELEMENT = 5

/**
 * With hundreds of nested quotes and lists the parser takes seconds. A line of nothing but dashes is a rule, not
 * nesting.
 */
const TOO_DEEP = /^(?!\s*([-*])(?:\s*\1)*\s*$)(?:[ \t]*(?:>|(?:[-*+]|\d{1,9}[.)])[ \t])){16}/

/** An embedded picture is one element, however long its data is. See `INLINE_IMAGE` for the `*`. */
const PICTURE_DATA = /\]\(data:[\w/]+;base64,[\w+/]*=*\)/g

/** The approximate number of elements that a line renders at most. */
export const lineSize = (line: string): number => {
  if (TOO_DEEP.test(line)) return Number.POSITIVE_INFINITY
  const isLong = line.length > 1000
  const shown = isLong ? line.replace(PICTURE_DATA, ']') : line
  const signs = shown.length > 1 ? (shown.match(SIGNS)?.length ?? 0) : 0
  const innerItems = INNER_ITEMS.exec(line)?.[1]?.trim().split(/\s+/).length ?? 0
  const rareLetters = isLong ? (shown.match(RARE_LETTERS)?.length ?? 0) : 0
  return (
    1 +
    signs +
    (INNER_ITEM_SIZE - 1) * innerItems +
    shown.length / LETTERS_PER_ELEMENT +
    rareLetters / RARE_LETTERS_PER_ELEMENT
  )
}

/** The number of columns, if this is the line of dashes below a table's header; 0 for any other line. */
export const columnsOf = (line: string): number =>
  /^[-:|\s>]*$/.test(line) && line.includes('|') ? (line.match(/-+/g)?.length ?? 0) : 0
