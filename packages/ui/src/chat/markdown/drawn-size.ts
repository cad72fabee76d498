/** What may begin an element of its own: the end of a line, and the signs of Markdown. */
const SIGNS = /\*+|_+|~+|`+|[![\]<&|\\@>]|[-+.)] |:\/\//g
const LETTERS_LIKE_A_SIGN = 10

/** Not even a short text may have more than this many levels of quotes and lists, over which the parser takes seconds. */
const TOO_DEEP = /^(?:[ \t]*(?:>|(?:[-*+]|\d{1,9}[.)])[ \t])){32}/

/** About how much one line draws, at most. */
export const lineSize = (line: string): number =>
  TOO_DEEP.test(line)
    ? Number.POSITIVE_INFINITY
    : 1 + (line.length > 1 ? (line.match(SIGNS)?.length ?? 0) : 0) + line.length / LETTERS_LIKE_A_SIGN

/** The columns that the line of dashes below a table's header gives to all its rows; 0 for any other line. */
export const columnsOf = (line: string): number =>
  /^[-:|\s>]*$/.test(line) && line.includes('|') ? (line.match(/-+/g)?.length ?? 0) : 0
