// The editor breaks pasted tables with merged cells, headings beside the rows or several lines in a cell. This tidies
// them before they are parsed.
import { type Editor, prosePluginsCtx, SchemaReady, schemaCtx } from '@milkdown/core'
import { findParent } from '@milkdown/prose'
import { DOMParser, Fragment, type ParseOptions, Slice } from '@milkdown/prose/model'
import { type EditorState, Plugin, TextSelection, type Transaction } from '@milkdown/prose/state'
import type { EditorView } from '@milkdown/prose/view'
import { tableGrid } from '../../kit'

const LINES = 'address, blockquote, dd, div, dt, h1, h2, h3, h4, h5, h6, li, p, pre'
const BLOCKS = `${LINES}, article, dl, figure, hr, ol, section, ul`

/** Whether a table only arranges text, as in mails and on web pages, or is a single cell copied from a sheet. */
const isLayout = (table: HTMLTableElement, width: number): boolean =>
  table.querySelector('table') !== null ||
  (width === 1 &&
    (table.rows.length === 1 || [...table.rows].some((row) => row.querySelectorAll(LINES).length > 1)))

const withContentOf = <Tag extends 'div' | 'p' | 'td' | 'th'>(tag: Tag, from: HTMLElement | undefined) => {
  const element = document.createElement(tag)
  element.append(...(from?.childNodes ?? []))
  element.style.textAlign = from?.style.textAlign ?? ''
  return element
}

const unwrapBlocks = (cell: HTMLElement) => {
  for (const block of cell.querySelectorAll(BLOCKS)) {
    const { previousSibling, childNodes, nextSibling } = block
    block.replaceWith(...(previousSibling ? [' '] : []), ...childNodes, ...(nextSibling ? [' '] : []))
  }
}

/**
 * Turns a table into one heading row and rows of single-line cells. A merged cell is split: the first part keeps the
 * content, the others are empty.
 */
const tidyTable = (table: HTMLTableElement) => {
  const rows = [...table.rows].filter(({ style }) => style.display !== 'none')
  const grid = tableGrid(rows)
  // Leave out columns that only merged cells reach.
  const width = Math.max(0, ...grid.map((cells) => cells.findLastIndex(Boolean) + 1))
  if (table.caption) table.before(withContentOf('p', table.caption))
  if (isLayout(table, width))
    return table.replaceWith(...grid.flat().flatMap((cell) => (cell ? withContentOf('div', cell) : [])))
  table.replaceChildren(
    ...grid.map((cells, y) => {
      const row = document.createElement('tr')
      for (let x = 0; x < width; x++)
        row.append(withContentOf(y === 0 && grid.length > 1 ? 'th' : 'td', cells[x] ?? undefined))
      for (const cell of row.cells) unwrapBlocks(cell)
      return row
    }),
  )
}

const markTask = (box: HTMLInputElement) => {
  const item = box.closest('li')
  if (item) Object.assign(item.dataset, { itemType: 'task', checked: box.checked })
}

/** Office programs copy a bullet as a letter or "§" that only their symbol font draws as a dot. */
const replaceBullet = (sign: Element) => {
  if (/^[\p{L}§]$/u.test(sign.textContent.trim())) sign.textContent = '• '
}

class PasteParser extends DOMParser {
  override parseSlice(dom: HTMLElement, options?: ParseOptions) {
    for (const sign of dom.querySelectorAll('[style*="mso-list:Ignore"]')) replaceBullet(sign)
    for (const table of dom.querySelectorAll('table')) tidyTable(table)
    for (const box of dom.querySelectorAll<HTMLInputElement>('li input[type="checkbox"]')) markTask(box)
    return super.parseSlice(dom, options)
  }
}

/** Lines pasted into a list item become items of the list. */
const asListItems = (pasted: Slice, { state }: EditorView): Slice => {
  const lines = pasted.content.content
  const { $from } = state.selection
  const item = findParent(({ type }) => type.name === 'list_item')($from)?.node
  if (item?.firstChild !== $from.parent || lines.length < 2) return pasted
  if (lines.some(({ type }) => type.name !== 'paragraph')) return pasted
  const attrs = { ...item.attrs, checked: item.attrs.checked && false } // null where the items are no tasks
  const items = lines.map((line) => item.type.create(attrs, line))
  return new Slice(Fragment.from(items), pasted.openStart + 1, pasted.openEnd + 1)
}

/**
 * Puts the caret on a line below a pasted table. Otherwise it would be in the last cell or in front of the next text.
 */
const goBelowTable = (transactions: readonly Transaction[], _: EditorState, { doc, tr }: EditorState) => {
  const pasted = transactions.find((one) => one.getMeta('paste'))?.mapping.maps.at(-1)
  let [start, end] = [0, 0]
  pasted?.forEach((_from, _to, ...place) => {
    ;[start, end] = place
  })
  const $end = doc.resolve(end)
  const at = $end.parent.isTextblock && $end.parentOffset === 0 ? $end.before() : end
  const { nodeBefore, nodeAfter } = doc.resolve(at)
  const { table, paragraph } = doc.type.schema.nodes
  if (!nodeBefore || nodeBefore.type !== table || at - nodeBefore.nodeSize < start || !paragraph) return null
  if (nodeAfter?.type !== paragraph || nodeAfter.content.size > 0) tr.insert(at, paragraph.create())
  return tr.setSelection(TextSelection.create(tr.doc, at + 1)).scrollIntoView()
}

export const pastedBlocks: Parameters<Editor['use']>[0] = (ctx) => async () => {
  await ctx.wait(SchemaReady)
  const schema = ctx.get(schemaCtx)
  const clipboardParser = new PasteParser(schema, DOMParser.fromSchema(schema).rules)
  const plugin = new Plugin({
    props: { clipboardParser, transformPasted: asListItems },
    appendTransaction: goBelowTable,
  })
  ctx.update(prosePluginsCtx, (plugins) => [...plugins, plugin])
}
