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

/** These leave no line to write on above the document's first block and below its last. */
const isClosed = (block: Node | null) => ['table', 'code_block', 'hr'].includes(block?.type.name ?? '')

const toLineAt = (tr: Transaction, at: number): Transaction => {
  const { nodeAfter } = tr.doc.resolve(at)
  const { paragraph } = tr.doc.type.schema.nodes
  if (paragraph && (!nodeAfter || isClosed(nodeAfter))) tr.insert(at, paragraph.create())
  return tr.setSelection(Selection.near(tr.doc.resolve(at + 1))).scrollIntoView()
}

/**
 * A press selects a picture, an arrow key also a note's number or a rule that it meets, Backspace the table or rule
 * above, and Delete the table below. What is typed next would take its place or be lost, and tear a table apart; a held
 * key would delete it.
 */
export const typeBeside = () => {
  let selectedBy = ''
  /** The block that an unnamed key has left. On a phone it may delete. */
  let left: Selection | undefined
  const handleKeyDown = (view: EditorView, event: KeyboardEvent): boolean => {
    const { selection, doc, tr } = view.state
    left = undefined
    const { key, keyCode, repeat, ctrlKey, metaKey } = event
    if (!(selection instanceof NodeSelection)) {
      selectedBy = key
      return false
    }
    const isText = keyCode === 229 || (key.length === 1 && !ctrlKey && !metaKey)
    if (selection.node.isInline) {
      if (isText || key === 'Enter') view.dispatch(tr.setSelection(TextSelection.create(doc, selection.to)))
      return false
    }
    if (keyCode === 229) left = selection
    if (isText && selectedBy === 'Delete')
      view.dispatch(tr.setSelection(Selection.near(selection.$from, -1)).scrollIntoView())
    else if (isText) view.dispatch(toLineAt(tr, selection.to))
    return repeat && (key === 'Backspace' || key === 'Delete')
  }
  const beforeinput = (view: EditorView, event: InputEvent): boolean => {
    if (!left || !event.inputType.startsWith('delete')) return false
    event.preventDefault()
    view.dispatch(view.state.tr.delete(left.from, left.to).scrollIntoView())
    left = undefined
    return true
  }
  return { handleKeyDown, beforeinput }
}

/** The browser would join what is composed over several blocks to the one below them, or leave a torn table. */
export const composeOverBlocks = (view: EditorView): void => {
  flushChanges(view)
  const { selection, tr } = view.state
  const { $from, $to, from, to } = selection
  if (selection instanceof AllSelection) view.dispatch(tr.deleteSelection())
  else if (selection instanceof TextSelection && !$from.sameParent($to)) view.dispatch(tr.delete(from, to))
}

const tableAround = findParent(({ type }) => type.name === 'table')

/** A selection that went on into a table would take a part of it along, and composed text tear it apart. */
export const selectBeside = (
  view: EditorView,
  $anchor: ResolvedPos,
  $head: ResolvedPos,
): Selection | null => {
  const table = tableAround($head)
  if (!table || tableAround($anchor)) return null
  const [edge, side] = $anchor.pos < $head.pos ? [table.from, -1] : [table.to, 1]
  const selection = TextSelection.between($anchor, $anchor.doc.resolve(edge), side)
  // The next text may be that of another table.
  return selectBeside(view, selection.$anchor, selection.$head) ?? selection
}

/** From a line beside a table, Shift and an arrow key select the table too, into which the browser would go. */
export const selectPastTable =
  (side: 1 | -1): Command =>
  (state, dispatch, view) => {
    const { doc, selection, tr } = state
    const { $anchor, $head } = selection
    const textFrom = (at: number) => Selection.findFrom(doc.resolve(at), side, true)?.$head
    const next = $head.parent.isTextblock && textFrom(side > 0 ? $head.after() : $head.before())
    const table = next && tableAround(next)
    if (!table || tableAround($head) || tableAround($anchor)) return false
    const atHead = state.apply(state.tr.setSelection(new TextSelection($head)))
    const past = textFrom(side > 0 ? table.to : table.from)
    if (!past || !view?.endOfTextblock(side > 0 ? 'down' : 'up', atHead)) return false
    dispatch?.(tr.setSelection(new TextSelection($anchor, past)).scrollIntoView())
    return true
  }

export const goAboveStart: Command = ({ doc, selection, tr }, dispatch) => {
  if (!isClosed(doc.firstChild) || !selection.eq(Selection.atStart(doc))) return false
  dispatch?.(toLineAt(tr, 0))
  return true
}

/** Not while the rest of the document is still being read. */
const endsClosed = (doc: Node) => isClosed(doc.lastChild) && !findUnread(doc)

export const goBelowEnd: Command = ({ doc, selection, tr }, dispatch) => {
  if (!endsClosed(doc) || !selection.eq(Selection.atEnd(doc))) return false
  dispatch?.(toLineAt(tr, doc.content.size))
  return true
}

export const pressBelowEnd = (view: EditorView, event: MouseEvent): boolean => {
  const { doc, tr } = view.state
  const end = view.dom.lastElementChild?.getBoundingClientRect().bottom ?? 0
  if (event.target !== view.dom || event.clientY < end || !endsClosed(doc)) return false
  event.preventDefault()
  view.dispatch(toLineAt(tr, doc.content.size))
  view.focus()
  return true
}
