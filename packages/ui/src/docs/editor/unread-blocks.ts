import { isHistoryTransaction } from '@milkdown/prose/history'
import type { DOMOutputSpec, Node } from '@milkdown/prose/model'
import { AllSelection, Plugin, PluginKey, type Transaction } from '@milkdown/prose/state'
import type { EditorView } from '@milkdown/prose/view'

/**
 * A placeholder for the blocks that are not inserted yet, from index `from` on. It is a node of the document, so that
 * it goes when the person replaces everything, and returns with an undo. It is hidden and comes first, since the
 * browser lays out the whole document again when something is inserted before its end.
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

/** The placeholder's position in the document, and the index of the first block that is not inserted yet. */
export const findUnread = (doc: Node): { at: number; from: number } | undefined => {
  let found: ReturnType<typeof findUnread>
  doc.forEach(({ type, attrs }, at) => {
    if (type.name === 'unread') found = { at, from: attrs.from }
  })
  return found
}

const LOADS = 'loads'
const edits = new PluginKey<number>('edits')

/** Marks a change made by the program, not by the person. */
export const asProgramChange = (tr: Transaction): Transaction =>
  tr.setMeta(LOADS, true).setMeta('addToHistory', false)

const isEdit = (tr: Transaction): boolean => {
  const cause: Transaction = tr.getMeta('appendedTransaction') ?? tr
  return tr.docChanged && !cause.getMeta(LOADS)
}

/** How many changes the person has made. */
export const editCount = ({ state }: EditorView): number => edits.getState(state) ?? 0

/** Refuses to copy or cut the whole document while it is still loading: the clipboard would get only a part. */
const refusePartial = ({ state: { selection, doc } }: EditorView, event: Event): boolean => {
  const partial = selection instanceof AllSelection && findUnread(doc) !== undefined
  if (partial) event.preventDefault()
  return partial
}

/** Counts the person's edits, and prevents edits that would delete blocks that are not loaded yet. */
export const guardUnread = (onChange: () => void) =>
  new Plugin<number>({
    key: edits,
    state: { init: () => 0, apply: (tr, count) => count + Number(isEdit(tr)) },
    // Backspace in the first block would delete the placeholder before it.
    filterTransaction: (tr, { doc, selection }) =>
      !isEdit(tr) ||
      selection instanceof AllSelection ||
      isHistoryTransaction(tr) ||
      !findUnread(doc) ||
      findUnread(tr.doc) !== undefined,
    props: { handleDOMEvents: { copy: refusePartial, cut: refusePartial } },
    view: () => ({ update: onChange }),
  })
