import { Fragment, type Node, Slice } from '@milkdown/prose/model'
import { Selection } from '@milkdown/prose/state'
import { handlePaste, isInTable, selectedRect } from '@milkdown/prose/tables'
import type { EditorView } from '@milkdown/prose/view'

const childrenOf = ({ content }: Node | Slice): Node[] => [...content.content]

const isBlank = (row: Node) => row.textContent === ''

/** Joins pasted lines into one. Otherwise they would overwrite the neighbouring cells. */
const pasteLines = (view: EditorView, event: ClipboardEvent, { content }: Slice): boolean => {
  const { schema, tr } = view.state
  const lines: Fragment[] = []
  content.descendants((node) => {
    if (node.isTextblock) lines.push(node.content)
    return !node.isTextblock
  })
  if (lines.length < 2) return false
  const line = lines.reduce((all, next) => all.addToEnd(schema.text(' ')).append(next))
  const slice = new Slice(Fragment.from(schema.nodes.paragraph?.create(null, line)), 1, 1)
  if (!handlePaste(view, event, slice)) view.dispatch(tr.replaceSelection(slice).scrollIntoView())
  return true
}

/**
 * Pastes a table's cells over those of the table around the caret. A copied table always begins with a heading row,
 * which is empty when a single row was copied. Heading cells below the first row would break the table, so they become
 * normal cells.
 */
export const pasteIntoTable = (view: EditorView, event: ClipboardEvent, slice: Slice): boolean => {
  if (!isInTable(view.state)) return false
  const [table, ...others] = childrenOf(slice)
  if (table?.type.name !== 'table' || others.length > 0) return pasteLines(view, event, slice)
  const [heading, ...rest] = childrenOf(table)
  if (!heading) return false
  const { table_row, table_cell, table_header } = view.state.schema.nodes
  const { top } = selectedRect(view.state)
  const rows = (rest.length === 1 && isBlank(heading) ? rest : [heading, ...rest]).map((row, at) => {
    const type = top + at === 0 ? table_header : table_cell
    const cells = childrenOf(row).map((cell) => type?.create(cell.attrs, cell.content) ?? cell)
    return table_row?.create(null, cells) ?? row
  })
  if (!handlePaste(view, event, new Slice(Fragment.from(rows), 0, 0))) return false
  // The pasted cells are selected now, and the next letter would replace them.
  view.dispatch(view.state.tr.setSelection(Selection.near(view.state.selection.$to, -1)))
  return true
}
