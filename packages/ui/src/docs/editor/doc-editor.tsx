import '@milkdown/prose/view/style/prosemirror.css'
import './doc-editor.css'
import { type Editor, editorViewCtx } from '@milkdown/core'
import { getMarkdown } from '@milkdown/utils'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { keepUntouched } from '../save/keep-untouched'
import { createEditor } from './create-editor'

interface Props {
  /** The text to open. A new one needs a new key. */
  markdown: string
  label: string
  /** Gives the reader of the text to store, in which the untouched blocks are those of `markdown`. */
  onReady(read: () => string): void
}

/** The merge is in this module so that it loads with the editor. A save reads twice, and merges once. */
const readerOf = (editor: Editor, source: string): (() => string) => {
  const opened = editor.action(getMarkdown())
  let last = { edited: opened, merged: source }
  return () => {
    const edited = editor.action(getMarkdown())
    if (edited !== last.edited) last = { edited, merged: keepUntouched(source, opened, edited) }
    return last.merged
  }
}

export const DocEditor = ({ markdown, label, onReady }: Props) => {
  const root = useRef<HTMLDivElement>(null)
  const [failure, setFailure] = useState<{ error: unknown }>()
  const create = useEffectEvent((element: HTMLElement) => createEditor(element, markdown, label))
  const ready = useEffectEvent((editor: Editor) => {
    onReady(readerOf(editor, markdown))
    editor.ctx.get(editorViewCtx).focus()
  })

  useEffect(() => {
    if (!root.current) return
    let gone = false
    const created = create(root.current)
    created.then((editor) => gone || ready(editor)).catch((error) => setFailure({ error }))
    return () => {
      gone = true
      created.then((editor) => editor.destroy()).catch(() => {}) // one that failed has been reported
    }
  }, [])

  if (failure) throw failure.error
  return <div ref={root} className="doc-page doc-editor" />
}
