import '@milkdown/prose/view/style/prosemirror.css'
import './doc-editor.css'
import { type Editor, editorViewCtx, serializerCtx } from '@milkdown/core'
import { Selection } from '@milkdown/prose/state'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { mayTakeFocus } from '../../kit'
import type { DocReader } from '../use-doc-edit'
import { createEditor } from './create-editor'
import { type LoadedText, loadText } from './load-text'
import { shrinkPictures } from './shrink-pictures'
import { textToStore } from './text-to-store'
import { editCount } from './unread-blocks'

interface Props {
  /** The text to open. To open another one, change the component's `key`. */
  markdown: string
  /** The caret's position; the start by default. */
  caret?: number
  label: string
  /**
   * Called when the text can be edited. The reader returns the edited Markdown, in which blocks that nobody edited keep
   * their original text.
   */
  onReady(reader: DocReader): void
}

/**
 * Returns an object that reads the document's text from the editor, for saving. It is in this file so that the code for
 * merging edits loads only with the editor.
 */
const readerOf = ({ ctx }: Editor, source: string, { opened }: LoadedText): DocReader => {
  const [view, write] = [ctx.get(editorViewCtx), ctx.get(serializerCtx)]
  return {
    version: () => editCount(view),
    caret: () => view.state.selection.head,
    text: async () => {
      if (editCount(view) === 0) return source
      const text = await opened()
      await shrinkPictures(view, text.document)
      const edited = view.state.doc
      if (edited.eq(text.document)) return source
      const shown = source.slice(0, source.length - text.unreadable.length)
      return (await textToStore(shown, text, edited, write)) + text.unreadable
    },
  }
}

export const DocEditor = ({ markdown, caret, label, onReady }: Props) => {
  const root = useRef<HTMLDivElement>(null)
  /** Resolves when the running reads of the text have ended. Only then can the editor be destroyed. */
  const reads = useRef(Promise.resolve())
  const [failure, setFailure] = useState<{ error: unknown }>()
  const create = useEffectEvent((element: HTMLElement) => createEditor(element, label))
  const open = useEffectEvent(async (editor: Editor, mounted: AbortSignal, needed: AbortSignal) => {
    const loaded = await loadText(editor, markdown, needed)
    mounted.throwIfAborted()
    const { text, ...reader } = readerOf(editor, markdown, loaded)
    onReady({
      ...reader,
      text: () => {
        const read = text()
        reads.current = Promise.allSettled([reads.current, read]).then(() => {})
        return read
      },
    })
    // Take the focus only if the person is not typing elsewhere: a long document loads for seconds, and the tab may
    // have opened by itself.
    const view = editor.ctx.get(editorViewCtx)
    if (mayTakeFocus()) view.focus()
    await loaded.read
    const { doc, selection, tr } = view.state
    if (caret === undefined || mounted.aborted || !selection.eq(Selection.atStart(doc))) return
    const place = doc.resolve(Math.min(caret, doc.content.size))
    view.dispatch(tr.setSelection(Selection.near(place)).scrollIntoView())
  })

  useEffect(() => {
    if (!root.current) return
    const [mounted, needed] = [new AbortController(), new AbortController()]
    const created = create(root.current)
    created
      .then((editor) => open(editor, mounted.signal, needed.signal))
      .catch((error) => mounted.signal.aborted || setFailure({ error }))
    return () => {
      mounted.abort()
      created
        .then(async (editor) => {
          await reads.current
          needed.abort()
          await editor.destroy()
        })
        .catch(() => {}) // an editor that failed to start was reported above
    }
  }, [])

  if (failure) throw failure.error
  return <div ref={root} className="doc-page doc-editor" />
}
