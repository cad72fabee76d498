import type { DocFile, EngineClient } from '@pelmoria/contract'
import { useRef, useState } from 'react'
import type { Tone } from '../kit'
import { DOC_COPY } from './texts'

export interface DocEdit {
  name: string
  /** The version that a save may replace. */
  base: number
  mode: 'rich' | 'raw'
  /** What the editor of this mode was opened on. */
  source: string
  /** Rises with each new editor. */
  gen: number
}

export interface DocNote {
  tone: Tone
  text: string
}

interface Options {
  client: EngineClient
  sessionKey: string
  onSaved?: () => unknown
}

/** One edit of a document, from its start to its save, and the note that says how it went. */
export const useDocEdit = ({ client, sessionKey, onSaved }: Options) => {
  const [edit, setEdit] = useState<DocEdit>()
  const [note, setNote] = useState<DocNote>()
  const [saving, setSaving] = useState(false)
  /** Gives the running edit's text. The editors keep it themselves, so typing draws nothing here. */
  const running = useRef<{ read: () => string }>(undefined)

  const change = (fields: Partial<DocEdit>) => setEdit((now) => now && { ...now, ...fields })
  const readWith = (read: () => string) => {
    if (running.current) running.current.read = read
  }
  const reopen = (mode: DocEdit['mode'], source: string) => {
    readWith(() => source)
    setEdit((now) => now && { ...now, mode, source, gen: now.gen + 1 })
  }
  const leave = (last?: DocNote) => {
    running.current = undefined
    setEdit(undefined)
    setNote(last)
  }

  const save = async () => {
    const mine = running.current
    if (!edit || !mine || saving) return
    setSaving(true)
    try {
      const markdown = mine.read()
      const { doc, conflict } = await client.call('doc.save', {
        sessionKey,
        name: edit.name,
        markdown,
        base: edit.base,
      })
      // The reading view must not show the old text again.
      if (!conflict) await onSaved?.()
      if (running.current !== mine) return
      change({ base: doc.updatedAt })
      if (conflict) setNote({ tone: 'failed', text: DOC_COPY.docConflict })
      else if (mine.read() === markdown) leave({ tone: 'done', text: DOC_COPY.docSaved })
      else setNote(undefined) // the person has typed on, and that is not saved yet
    } catch (error) {
      setNote({ tone: 'failed', text: (error as Error).message })
    } finally {
      setSaving(false)
    }
  }

  return {
    edit,
    note,
    setNote,
    saving,
    save,
    /** The editor tells how its text is read. */
    readWith,
    start: ({ name, markdown, updatedAt }: DocFile) => {
      running.current = { read: () => markdown }
      setEdit({ name, base: updatedAt, mode: 'rich', source: markdown, gen: 1 })
      setNote(undefined)
    },
    cancel: () => leave(),
    switchMode: () => {
      if (edit && running.current) reopen(edit.mode === 'rich' ? 'raw' : 'rich', running.current.read())
    },
    editorFailed: () => {
      if (!edit) return
      reopen('raw', edit.source)
      setNote({ tone: 'failed', text: DOC_COPY.docEditorFailed })
    },
  }
}
