import { commandsCtx, type Editor, keymapCtx } from '@milkdown/core'
import { headingKeymap, listItemKeymap } from '@milkdown/preset-commonmark'
import { addRowAfterCommand, goToNextTableCellCommand } from '@milkdown/preset-gfm'
import { findParent } from '@milkdown/prose'
import { joinTextblockForward, lift, setBlockType } from '@milkdown/prose/commands'
import { liftListItem, splitListItem } from '@milkdown/prose/schema-list'
import { type Command, type EditorState, Selection, TextSelection } from '@milkdown/prose/state'
import { isInTable, nextCell, selectionCell } from '@milkdown/prose/tables'
import { goAboveStart, goBelowEnd, selectPastTable } from './beside-blocks'

const listItemAtCaret = ({ selection }: EditorState) =>
  findParent(({ type }) => type.name === 'list_item')(selection.$from)?.node

const isAtEnd = ({ selection: { $to } }: EditorState) => $to.parentOffset === $to.parent.content.size

/**
 * Inserts a line break. The editor's own command also deletes the letter before the caret if the line ends with a
 * break, and does nothing in a table. In a table the editor also drops a break whose transaction has the "hardbreak"
 * meta.
 */
const breakInside: Command = (state, dispatch) => {
  const inCell = isInTable(state)
  if (!(state.selection instanceof TextSelection) || (isAtEnd(state) && !inCell)) return false
  const lineBreak = state.schema.nodes.hardbreak?.create()
  if (lineBreak)
    dispatch?.(state.tr.setMeta('hardbreak', !inCell).replaceSelectionWith(lineBreak, false).scrollIntoView())
  return true
}

/**
 * Backspace at the document's start turns a quotation or an empty code block into plain text: there is no line before
 * it to join.
 */
const leaveFirstBlock: Command = (state, dispatch) => {
  const { $from, empty } = state.selection
  const { paragraph } = state.schema.nodes
  if (!empty || $from.parentOffset > 0 || !paragraph) return false
  if (!$from.parent.type.spec.code) return lift(state, dispatch)
  return $from.parent.content.size === 0 && setBlockType(paragraph)(state, dispatch)
}

/** Enter at the end of a completed task begins an open one. The editor's own command would copy the check mark. */
const beginTask: Command = (state, dispatch) => {
  const item = listItemAtCaret(state)
  if (!item?.attrs.checked || !isAtEnd(state)) return false
  return splitListItem(item.type, { ...item.attrs, checked: false })(state, dispatch)
}

/**
 * Lifts an item other than the last out of a numbered list. The items below continue the numbering; the editor's own
 * command would restart it.
 */
const leaveNumberedList: Command = (state, dispatch) => {
  const { $from, $to } = state.selection
  if (!$from.sameParent($to) || $from.depth < 3 || $from.node(-3).type.name === 'list_item') return false
  const [item, list, at] = [$from.node(-1), $from.node(-2), $from.index(-2)]
  if (list.type.name !== 'ordered_list' || item.childCount > 1 || at === list.childCount - 1) return false
  return liftListItem(item.type)(
    state,
    dispatch &&
      ((tr) => dispatch(tr.setNodeAttribute(tr.selection.$from.after(), 'order', list.attrs.order + at))),
  )
}

const isInEmptyLine = ({ selection }: EditorState) => selection.$from.parent.content.size === 0

/**
 * Backspace in the empty line between two lists joins them. Otherwise they would stay two lists with different markers.
 */
const joinLists: Command = ({ selection: { $from, empty }, doc, tr }, dispatch) => {
  if (!empty || $from.parent.type.name !== 'paragraph' || $from.parent.content.size > 0) return false
  const [start, end] = [$from.before(), $from.after()]
  const [list, rest] = [doc.resolve(start).nodeBefore, doc.resolve(end).nodeAfter]
  if (!list?.type.name.endsWith('_list') || list.type !== rest?.type) return false
  tr.delete(start, end).join(start)
  dispatch?.(tr.setSelection(Selection.near(tr.doc.resolve(start), -1)).scrollIntoView())
  return true
}

/** Enter moves to the cell below. In the last row the editor's own command leaves the table. */
const goToNextRow: Command = (state, dispatch) => {
  const below = isInTable(state) && nextCell(selectionCell(state), 'vert', 1)
  if (!below) return false
  const end = below.pos + (below.nodeAfter?.nodeSize ?? 0) - 1
  dispatch?.(state.tr.setSelection(Selection.near(state.doc.resolve(end), -1)).scrollIntoView())
  return true
}

/**
 * In code, Tab inserts a tab or indents all selected lines. Elsewhere it does nothing, so that the focus stays in the
 * text.
 */
const indentCode: Command = ({ selection: { $from, $to, empty }, tr }, dispatch) => {
  const { parent, parentOffset } = $from
  if (!parent.type.spec.code || !$from.sameParent($to)) return true
  const starts = [...parent.textContent.matchAll(/^/gm)].map(({ index }) => index)
  const selected = starts.filter(
    (start, line) => start < $to.parentOffset && (starts[line + 1] ?? Infinity) > parentOffset,
  )
  for (const place of empty ? [parentOffset] : selected.reverse()) tr.insertText('\t', $from.start() + place)
  dispatch?.(tr.scrollIntoView())
  return true
}

/** Keys that differ from the editor's presets, whose priority is 50. */
export const setKeys = (ctx: Editor['ctx']): void => {
  const commands = ctx.get(commandsCtx)
  const add = (key: string, priority: number, command: Command) =>
    ctx.get(keymapCtx).add({ key, priority, onRun: () => command })

  // Only Backspace may change a heading or list item at its start. Delete removes the next letter, as everywhere else.
  ctx.update(headingKeymap.key, (keys) => ({ ...keys, DowngradeHeading: { shortcuts: 'Backspace' } }))
  ctx.update(listItemKeymap.key, (keys) => ({ ...keys, LiftFirstListItem: { shortcuts: 'Backspace' } }))
  // Delete at the end of a line joins the next line's text. The preset would first turn that line into an item or a
  // paragraph.
  add('Delete', 60, joinTextblockForward)
  add('Backspace', 60, joinLists)
  add('Backspace', 0, leaveFirstBlock)
  add('Shift-Enter', 60, breakInside)
  add('ArrowUp', 60, goAboveStart)
  add('ArrowDown', 60, goBelowEnd)
  add('Shift-ArrowUp', 60, selectPastTable(-1))
  add('Shift-ArrowDown', 60, selectPastTable(1))
  add('Enter', 60, (state, dispatch) => isInEmptyLine(state) && leaveNumberedList(state, dispatch))
  add('Shift-Tab', 60, leaveNumberedList)
  add('Enter', 60, beginTask)
  add('Enter', 60, goToNextRow)
  // In a table's last cell there is no next cell, and Tab would leave the document. Add a row instead.
  add('Tab', 99, () => commands.call(addRowAfterCommand.key) && commands.call(goToNextTableCellCommand.key))
  // Elsewhere Tab must not leave the document either, since people indent with it and press Shift+Tab once too often.
  add('Tab', 0, indentCode)
  add('Shift-Tab', 0, () => true)
}
