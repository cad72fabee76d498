import '@milkdown/prose/view/style/prosemirror.css'
import './doc-editor.css'
import { type Editor, editorViewCtx, serializerCtx } from '@milkdown/core'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { keepUntouched } from '../save/keep-untouched'
import type { DocReader } from '../use-doc-edit'
import { createEditor, loadText } from './create-editor'
import { writeInPieces } from './in-pieces'

interface Props {
  /** The text to open. A new one needs a new key. */
  markdown: string
  label: string
  /** Gives the reader of the text to store, in which the untouched blocks are those of `markdown`. */
  onReady(reader: DocReader): void
}

/** The merge is in this module so that it loads with the editor. */
const readerOf = ({ ctx }: Editor, source: string): DocReader => {
  const [view, write] = [ctx.get(editorViewCtx), ctx.get(serializerCtx)]
  const opened = view.state.doc
  return {
    version: () => view.state.doc,
    text: async () => {
      const edited = view.state.doc
      if (edited.eq(opened)) return source
      return keepUntouched(source, await writeInPieces(opened, write), await writeInPieces(edited, write))
    },
  }
}

export const DocEditor = ({ markdown, label, onReady }: Props) => {
  const root = useRef<HTMLDivElement>(null)
  /** A reading needs the editor, and may last longer than its place on the page. */
  const reads = useRef(Promise.resolve())
  const [failure, setFailure] = useState<{ error: unknown }>()
  const create = useEffectEvent((element: HTMLElement) => createEditor(element, label))
  const open = useEffectEvent(async (editor: Editor, signal: AbortSignal) => {
    await loadText(editor, markdown, signal)
    const { version, text } = readerOf(editor, markdown)
    onReady({
      version,
      text: () => {
        const read = text()
        reads.current = Promise.allSettled([reads.current, read]).then(() => {})
        return read
      },
    })
    editor.ctx.get(editorViewCtx).focus()
  })

  useEffect(() => {
    if (!root.current) return
    const mounted = new AbortController()
    const created = create(root.current)
    created
      .then((editor) => open(editor, mounted.signal))
      .catch((error) => mounted.signal.aborted || setFailure({ error }))
    return () => {
      mounted.abort()
      created.then((editor) => reads.current.then(() => editor.destroy())).catch(() => {}) // one that failed has been reported
    }
  }, [])

  if (failure) throw failure.error
  return <div ref={root} className="doc-page doc-editor" />
}
