import { setImmediate as nextTurn } from 'node:timers/promises'
import { type Token, Tokenizer, TokenizerMode } from 'parse5'

/** Elements whose content is not shown. The tokenizer must be told how to find their ends. */
const HIDDEN = new Map<string, Tokenizer['state']>([
  ['script', TokenizerMode.SCRIPT_DATA],
  ['style', TokenizerMode.RAWTEXT],
  ['title', TokenizerMode.RCDATA],
])

/** Marks where a block begins or ends. It becomes a line break only between two texts. */
const EDGE = '\u0001'
const LINES = /^(?:p|div|tr|li|h\d)$/
const BLOCKS = /^(?:blockquote|center|section|article|header|footer|address|d[dt]|hr|table|[uo]l)$/

const separatorBefore = (tag: string): string => {
  if (tag === 'br') return '\n'
  return LINES.test(tag) || BLOCKS.test(tag) ? EDGE : ''
}

/** What the end of an element adds to the text. */
const endOf = (tag: string): string => {
  if (LINES.test(tag)) return '\n'
  if (BLOCKS.test(tag)) return EDGE
  return tag === 'td' || tag === 'th' ? ' ' : ''
}

const breakAtEdges = (line: string): string =>
  line
    .split(EDGE)
    .map((piece) => piece.replace(/ {2,}/g, ' ').trim())
    .filter(Boolean)
    .join('\n')

/** How many characters are parsed before the engine's other work gets a turn. */
const PIECE = 65_536

/** Converts HTML to plain text. Several blanks become one. Outside "pre", line breaks of the source become blanks. */
export const htmlToText = async (html: string): Promise<string> => {
  let text = ''
  let isHidden = false
  let isPre = false
  let isDrawing = false
  const onText = ({ chars }: Token.CharacterToken) => {
    if (!isHidden) text += isPre ? chars : chars.replace(/[\t\r\n\f]+/g, ' ')
  }
  const skip = () => {}
  // The order of the tags is enough. Building a tree of them takes ten times as long.
  const tokenizer = new Tokenizer(
    { sourceCodeLocationInfo: false },
    {
      onStartTag({ tagName, selfClosing }) {
        const separator = separatorBefore(tagName)
        text += separator
        isPre ||= tagName === 'pre'
        // A drawing that was left open ends at the next block of the page.
        isDrawing = tagName === 'svg' ? !selfClosing : isDrawing && !separator
        const state = HIDDEN.get(tagName)
        // Only in a drawing does "/" end an element, and may tags stand in all of them.
        isHidden = state !== undefined && !(isDrawing && selfClosing)
        if (state !== undefined && !isDrawing) tokenizer.state = state
      },
      onEndTag({ tagName }) {
        text += endOf(tagName)
        isPre &&= tagName !== 'pre'
        isDrawing &&= tagName !== 'svg'
        isHidden = false
      },
      onCharacter: onText,
      onWhitespaceCharacter: onText,
      onNullCharacter: skip,
      onComment: skip,
      onDoctype: skip,
      onEof: skip,
    },
  )
  for (let at = 0; at < html.length; at += PIECE) {
    tokenizer.write(html.slice(at, at + PIECE), at + PIECE >= html.length)
    await nextTurn()
  }
  return text
    .replaceAll('\u00A0', ' ')
    .replace(/[\u00AD\u200C]/g, '') // Newsletters pad their preview text with these invisible characters.
    .split('\n')
    .map(breakAtEdges)
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}
