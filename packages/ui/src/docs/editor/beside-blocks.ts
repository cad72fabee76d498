import { findParent } from '@milkdown/prose'
import type { Node, ResolvedPos } from '@milkdown/prose/model'
import {
  type Command,
  NodeSelection,
  Selection,
  TextSelection,
  type Transaction,
} from '@milkdown/prose/state'
import type { EditorView } from '@milkdown/prose/view'
import { findUnread } from './unread-blocks'

const toLineAt = (tr: Transaction, at: number): Transaction => {
  const { paragraph } = tr.doc.type.schema.nodes
  if (paragraph && tr.doc.resolve(at).nodeAfter?.type !== paragraph) tr.insert(at, paragraph.create())
  return tr.setSelection(Selection.near(tr.doc.resolve(at + 1))).scrollIntoView()
}

/**
 * A press selects a picture, an arrow key also a note's number or a rule that it meets, and Backspace the table or rule
 * above. What is typed next would take its place or be lost, and tear a table apart; a held key would delete it.
 */
export const typeBeside = (view: EditorView, event: KeyboardEvent): boolean => {
  const { selection, doc, tr } = view.state
  if (!(selection instanceof NodeSelection)) return false
  const { key, keyCode, repeat, ctrlKey, metaKey } = event
  const isText = keyCode === 229 || (key.length === 1 && !ctrlKey && !metaKey)
  if (selection.node.isInline) {
    if (isText || key === 'Enter') view.dispatch(tr.setSelection(TextSelection.create(doc, selection.to)))
    return false
  }
  if (isText) view.dispatch(toLineAt(tr, selection.to))
  return repeat && (key === 'Backspace' || key === 'Delete')
}

const tableAround = findParent(({ type }) => type.name === 'table')

/** A selection that went on into a table would take a part of it along, and composed text tear it apart. */
export const selectBeside = (_: EditorView, $anchor: ResolvedPos, $head: ResolvedPos): Selection | null => {
  const table = tableAround($head)
  if (!table || tableAround($anchor)) return null
  const [edge, side] = $anchor.pos < $head.pos ? [table.from, -1] : [table.to, 1]
  return TextSelection.between($anchor, $anchor.doc.resolve(edge), side)
}

/** A table, code or a rule leaves no line to write on above the document's first block or below its last. */
const isClosed = (doc: Node, block: Node | null) =>
  ['table', 'code_block', 'hr'].includes(block?.type.name ?? '') && !findUnread(doc)

export const goAboveStart: Command = ({ doc, selection, tr }, dispatch) => {
  if (!isClosed(doc, doc.firstChild) || !selection.eq(Selection.atStart(doc))) return false
  dispatch?.(toLineAt(tr, 0))
  return true
}

export const goBelowEnd: Command = ({ doc, selection, tr }, dispatch) => {
  if (!isClosed(doc, doc.lastChild) || !selection.eq(Selection.atEnd(doc))) return false
  dispatch?.(toLineAt(tr, doc.content.size))
  return true
}

export const pressBelowEnd = (view: EditorView, event: MouseEvent): boolean => {
  const { doc, tr } = view.state
  const end = view.dom.lastElementChild?.getBoundingClientRect().bottom ?? 0
  if (event.target !== view.dom || event.clientY < end || !isClosed(doc, doc.lastChild)) return false
  event.preventDefault()
  view.dispatch(toLineAt(tr, doc.content.size))
  view.focus()
  return true
}
