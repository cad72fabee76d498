import { findParent } from '@milkdown/prose'
import type { Node, ResolvedPos } from '@milkdown/prose/model'
import {
  AllSelection,
  type Command,
  NodeSelection,
  Selection,
  TextSelection,
  type Transaction,
} from '@milkdown/prose/state'
import type { EditorView } from '@milkdown/prose/view'
import { flushChanges } from './flush-changes'
import { findUnread } from './unread-blocks'

/**
 * Blocks without a caret position above or below them. At the start or end of a document, a paragraph must be added for
 * typing there.
 */
const isClosed = (block: Node | null) => ['table', 'code_block', 'hr'].includes(block?.type.name ?? '')

/** Moves the caret to a text line at this position, and adds one if there is none. */
const moveToLine = (tr: Transaction, at: number): Transaction => {
  const { nodeAfter } = tr.doc.resolve(at)
  const { paragraph } = tr.doc.type.schema.nodes
  if (paragraph && (!nodeAfter || isClosed(nodeAfter))) tr.insert(at, paragraph.create())
  return tr.setSelection(Selection.near(tr.doc.resolve(at + 1))).scrollIntoView()
}

/**
 * Keeps typing from replacing a selected element. A press selects a picture; an arrow key also selects a footnote
 * number or a rule; Backspace selects the table or rule above, Delete the table below. Text typed next would replace
 * the element or be lost, and could break a table. A Backspace or Delete key that is held down would delete it.
 */
export const typeBesideSelection = () => {
  let selectedBy = ''
  /** The selected block when a key without a name (code 229) was pressed. On a phone that key may be Backspace. */
  let selectedBlock: Selection | undefined
  const handleKeyDown = (view: EditorView, event: KeyboardEvent): boolean => {
    const { selection, doc, tr } = view.state
    selectedBlock = undefined
    const { key, keyCode, repeat, ctrlKey, metaKey } = event
    if (!(selection instanceof NodeSelection)) {
      selectedBy = key
      return false
    }
    const isUnnamed = keyCode === 229 // an input method handles the key, so its name is unknown
    const isText = isUnnamed || (key.length === 1 && !ctrlKey && !metaKey)
    if (selection.node.isInline) {
      if (isText || key === 'Enter') view.dispatch(tr.setSelection(TextSelection.create(doc, selection.to)))
      return false
    }
    if (isUnnamed) selectedBlock = selection
    // If the Delete key selected the block, the caret was above it, so the text belongs there.
    if (isText && selectedBy === 'Delete')
      view.dispatch(tr.setSelection(Selection.near(selection.$from, -1)).scrollIntoView())
    else if (isText) view.dispatch(moveToLine(tr, selection.to))
    return repeat && (key === 'Backspace' || key === 'Delete')
  }
  const beforeinput = (view: EditorView, event: InputEvent): boolean => {
    if (!selectedBlock || !event.inputType.startsWith('delete')) return false
    event.preventDefault()
    view.dispatch(view.state.tr.delete(selectedBlock.from, selectedBlock.to).scrollIntoView())
    selectedBlock = undefined
    return true
  }
  return { handleKeyDown, beforeinput }
}

/**
 * Deletes a selection over several blocks before text is composed there. The browser would join the text to the block
 * below or break a table.
 */
export const deleteBeforeComposing = (view: EditorView): void => {
  flushChanges(view)
  const { selection, tr } = view.state
  const { $from, $to, from, to } = selection
  if (selection instanceof AllSelection) view.dispatch(tr.deleteSelection())
  else if (selection instanceof TextSelection && !$from.sameParent($to)) view.dispatch(tr.delete(from, to))
}

const tableAround = findParent(({ type }) => type.name === 'table')

/**
 * Shortens a selection that reaches from outside into a table to the table's edge, since typing would delete some of
 * the cells, and composed text would break the table. Null for any other selection.
 */
export const selectBeside = (
  view: EditorView,
  $anchor: ResolvedPos,
  $head: ResolvedPos,
): Selection | null => {
  const table = tableAround($head)
  if (!table || tableAround($anchor)) return null
  const [edge, side] = $anchor.pos < $head.pos ? [table.from, -1] : [table.to, 1]
  const selection = TextSelection.between($anchor, $anchor.doc.resolve(edge), side)
  // The nearest text beyond the edge may be in the next table, so check again.
  return selectBeside(view, selection.$anchor, selection.$head) ?? selection
}

/** Shift and an arrow key beside a table select the whole table. The browser would move the selection into it. */
export const selectPastTable =
  (side: 1 | -1): Command =>
  (state, dispatch, view) => {
    const { doc, selection, tr } = state
    const { $anchor, $head } = selection
    /** The nearest caret position from `at` on, in the direction of the key. */
    const caretFrom = (at: number) => Selection.findFrom(doc.resolve(at), side, true)?.$head
    const next = $head.parent.isTextblock && caretFrom(side > 0 ? $head.after() : $head.before())
    const table = next && tableAround(next)
    if (!table || tableAround($head) || tableAround($anchor)) return false
    // An arrow key reaches the table only from the first or last line of the block.
    const atHead = state.apply(state.tr.setSelection(new TextSelection($head)))
    const past = caretFrom(side > 0 ? table.to : table.from)
    if (!past || !view?.endOfTextblock(side > 0 ? 'down' : 'up', atHead)) return false
    dispatch?.(tr.setSelection(new TextSelection($anchor, past)).scrollIntoView())
    return true
  }

/**
 * If the document begins with a table, a code block or a rule, moves the caret from its start to a new line above it.
 */
export const goAboveStart: Command = ({ doc, selection, tr }, dispatch) => {
  if (!isClosed(doc.firstChild) || !selection.eq(Selection.atStart(doc))) return false
  dispatch?.(moveToLine(tr, 0))
  return true
}

/** Whether there is no caret position below the last block. False while the rest of the document is still loading. */
const endsClosed = (doc: Node) => isClosed(doc.lastChild) && !findUnread(doc)

/**
 * If the document ends with a block such as a table, which has no caret position below it, moves the caret from there
 * to a new line below.
 */
export const goBelowEnd: Command = ({ doc, selection, tr }, dispatch) => {
  if (!endsClosed(doc) || !selection.eq(Selection.atEnd(doc))) return false
  dispatch?.(moveToLine(tr, doc.content.size))
  return true
}

/**
 * Handles a click below the last block. If the caret cannot be placed below that block, adds a new line there for it.
 */
export const pressBelowEnd = (view: EditorView, event: MouseEvent): boolean => {
  const { doc, tr } = view.state
  const end = view.dom.lastElementChild?.getBoundingClientRect().bottom ?? 0
  if (event.target !== view.dom || event.clientY < end || !endsClosed(doc)) return false
  event.preventDefault()
  view.dispatch(moveToLine(tr, doc.content.size))
  view.focus()
  return true
}
