// Converts a whiteboard to text: a plan, a document, or the beginning of a request.
import type { BoardFile, BoardNote } from './board-file'
import { BOARD_COPY, BOARD_WORDS } from './texts'

/** Sorts after every date. */
const NO_DATE = '9999'

/** The notes with an owner or a due date, the most urgent first. */
export const timeline = ({ notes }: BoardFile): BoardNote[] =>
  notes
    .filter(({ owner, due }) => owner || due)
    .sort(
      (a, b) =>
        (a.due ?? NO_DATE).localeCompare(b.due ?? NO_DATE) ||
        (a.owner ?? '').localeCompare(b.owner ?? '') ||
        a.id.localeCompare(b.id),
    )

/**
 * Collects lines and joins them at the end: the title, one section per group in board order, then
 * the notes without a group. A note with an owner or due date appears again in the closing plan
 * table.
 */
export const boardToMarkdown = (board: BoardFile): string => {
  const lines = [`# ${board.title || BOARD_WORDS.untitled}`, '']
  const addSection = (heading: string, group?: string) => {
    // Called without `group`, this compares with undefined and so picks the ungrouped notes. A
    // section with no notes gets no heading.
    const notes = board.notes.filter((note) => note.group === group)
    if (notes.length > 0) lines.push(`## ${heading}`, '', ...notes.map(line), '')
  }
  for (const { id, title } of board.groups) addSection(title, id)
  addSection(board.groups.length > 0 ? BOARD_WORDS.otherNotes : BOARD_WORDS.notes)

  const rows = timeline(board).map(planRow)
  if (rows.length > 0) {
    lines.push(`## ${BOARD_COPY.plan}`, '', BOARD_WORDS.planHead, '| --- | --- | --- | --- |', ...rows, '')
  }
  return lines.join('\n')
}

/** A request about the picked notes, for the person to complete. */
export const selectionPrompt = (file: string, board: BoardFile, ids: readonly string[]): string => {
  // The list follows the board's order, not the order of `ids`. Ids that match no note drop out,
  // so the count in the first line is of notes found.
  const lines = board.notes
    .filter(({ id }) => ids.includes(id))
    .map(({ id, text, group }) => {
      const title = board.groups.find((one) => one.id === group)?.title
      return `- ${id}: ${oneLine(text)}${title ? BOARD_WORDS.pickedGroup(title) : ''}`
    })
  return `${BOARD_WORDS.picked(file, lines.length)}\n${lines.join('\n')}\n\n${BOARD_WORDS.pickedRequest}`
}

/**
 * Line breaks become spaces too, since a break inside a note would end its list item or table row.
 */
const oneLine = (text: string) => text.replace(/\s+/g, ' ').trim()

/**
 * A done note "Print" with owner "AI" and no due date becomes "- [x] Print — 담당 AI".
 */
const line = ({ text, done, owner, due }: BoardNote) => {
  const facts = [owner && `${BOARD_COPY.owner} ${owner}`, due && `${BOARD_COPY.due} ${due}`].filter(Boolean)
  const item = `- [${done ? 'x' : ' '}] ${oneLine(text) || BOARD_WORDS.emptyNote}`
  return facts.length > 0 ? `${item} — ${facts.join(' · ')}` : item
}

/**
 * A pipe would start a new cell, so "a|b" is written as "a\|b".
 */
const planRow = ({ text, owner = '', due = '', done }: BoardNote) => {
  const cells = [text, owner, due, done ? '✓' : ''].map((cell) => oneLine(cell).replaceAll('|', '\\|'))
  return `| ${cells.join(' | ')} |`
}
