/** What cannot be cut and draws more would hold up the page. */
export const MOST_SIZE = 1200

/** What may begin an element of its own: the end of a line, and the signs of Markdown. */
const SIGNS = /\*+|_+|~+|`+|[![\]<&|\\@>]|[-+.)] |:\/\//g
const LETTERS_LIKE_A_SIGN = 10

/** Letters outside of Latin, Korean, Japanese and Chinese. The browser takes several times as long to place them. */
const RARE_LETTERS = /[^\0-\u024f\u1100-\u11ff\u2000-\u206f\u3000-\u9fff\uac00-\ud7af]/g
const RARE_LETTERS_LIKE_A_SIGN = 5

/** Over hundreds of levels of quotes and lists the parser takes seconds. A line of dashes alone is a rule. */
const TOO_DEEP = /^(?!\s*([-*])(?:\s*\1)*\s*$)(?:[ \t]*(?:>|(?:[-*+]|\d{1,9}[.)])[ \t])){16}/

/** A picture that the text holds itself is one element, however long it is. */
const PICTURE_DATA = /\]\(data:[\w/]+;base64,[\w+/]+=*\)/g

/** About how much one line draws, at most. */
export const lineSize = (line: string): number => {
  if (TOO_DEEP.test(line)) return Number.POSITIVE_INFINITY
  const isLong = line.length > 1000
  const shown = isLong ? line.replace(PICTURE_DATA, ']') : line
  const signs = shown.length > 1 ? (shown.match(SIGNS)?.length ?? 0) : 0
  const rare = isLong ? (shown.match(RARE_LETTERS)?.length ?? 0) : 0
  return 1 + signs + shown.length / LETTERS_LIKE_A_SIGN + rare / RARE_LETTERS_LIKE_A_SIGN
}

/** The columns that the line of dashes below a table's header gives to all its rows; 0 for any other line. */
export const columnsOf = (line: string): number =>
  /^[-:|\s>]*$/.test(line) && line.includes('|') ? (line.match(/-+/g)?.length ?? 0) : 0
