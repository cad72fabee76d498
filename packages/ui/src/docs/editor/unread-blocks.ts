import { isHistoryTransaction } from '@milkdown/prose/history'
import type { DOMOutputSpec, Node } from '@milkdown/prose/model'
import { AllSelection, Plugin, PluginKey, type Transaction } from '@milkdown/prose/state'
import type { EditorView } from '@milkdown/prose/view'

/**
 * Stands for the blocks from the number `from` on, while these are being read. It is a node so that it goes when the
 * person replaces everything, and comes back when that is undone. It is the first one, and hidden: the browser lays a
 * whole document out again for what is inserted before its end.
 */
export const UNREAD_BLOCKS = {
  group: 'block',
  atom: true,
  selectable: false,
  attrs: { from: {} },
  toDOM: (): DOMOutputSpec => ['div', { class: 'doc-unread' }],
  parseMarkdown: { match: () => false, runner: () => {} },
  toMarkdown: { match: () => false, runner: () => {} },
}

export const findUnread = (doc: Node): { at: number; from: number } | undefined => {
  let found: ReturnType<typeof findUnread>
  doc.forEach(({ type, attrs }, at) => {
    if (type.name === 'unread') found = { at, from: attrs.from }
  })
  return found
}

const LOADS = 'loads'
const edits = new PluginKey<number>('edits')

/** Marks a change that is no edit of the person. */
export const asLoading = (tr: Transaction): Transaction =>
  tr.setMeta(LOADS, true).setMeta('addToHistory', false)

const isEdit = (tr: Transaction): boolean => {
  const cause: Transaction = tr.getMeta('appendedTransaction') ?? tr
  return tr.docChanged && !cause.getMeta(LOADS)
}

/** How often the person has changed the document. */
export const editCount = ({ state }: EditorView): number => edits.getState(state) ?? 0

/** The clipboard would get only a part of what the person has selected. */
const refusePartial = ({ state: { selection, doc } }: EditorView, event: Event): boolean => {
  const partial = selection instanceof AllSelection && findUnread(doc) !== undefined
  if (partial) event.preventDefault()
  return partial
}

/** Counts the person's edits, and keeps them from deleting unseen blocks. */
export const guardUnread = (onChange: () => void) =>
  new Plugin<number>({
    key: edits,
    state: { init: () => 0, apply: (tr, count) => count + Number(isEdit(tr)) },
    // A deletion backwards from the first block would take them with it.
    filterTransaction: (tr, { doc, selection }) =>
      !isEdit(tr) ||
      selection instanceof AllSelection ||
      isHistoryTransaction(tr) ||
      !findUnread(doc) ||
      findUnread(tr.doc) !== undefined,
    props: { handleDOMEvents: { copy: refusePartial, cut: refusePartial } },
    view: () => ({ update: onChange }),
  })
