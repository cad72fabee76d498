import type { DocFile, EngineClient } from '@pelmoria/contract'
import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { type Tone, UNDO_MS, usePassing } from '../kit'
import { crashCopies, draftKeyOf, keptWork, lastWork, useSay } from '../unsaved'
import { DOC_COPY } from './texts'

interface DocEdit {
  name: string
  /** The version that a save may replace. */
  base: number
  mode: 'rich' | 'raw'
  /** What the editor of this mode was opened on. */
  source: string
  /** Rises with each new editor. */
  gen: number
  /** Where the person was in an edit that is taken up again. */
  caret?: number
}

interface DocNote {
  tone: Tone
  text: string
}

/** How an editor gives its text. */
export interface DocReader {
  /** Another value after each change. */
  version(): unknown
  /** The text to store, as of this call. A long document takes seconds, in which the person can type on. */
  text(): Promise<string>
  caret?(): number
}

export const plainReader = (text: string): DocReader => ({ version: () => text, text: async () => text })

interface Options {
  client: EngineClient
  sessionKey: string
  onSaved?: () => unknown
}

/** The editors keep the text themselves, so typing draws nothing here. */
interface Running {
  reader: DocReader
  /** What the file holds, as far as this edit knows; unknown for an edit that was taken up again. */
  stored?: string
  /** Settles with the last save. */
  saving?: Promise<unknown>
  /** The version of the file that a save has found or written. */
  base?: number
  /** The reader's version at the last copy. */
  copied?: unknown
}

/** An edit as it can be taken up again. */
const leftAt = (edit: DocEdit, { reader, base = edit.base }: Running, source: string): DocEdit => ({
  ...edit,
  ...{ base, source, caret: reader.caret?.() ?? edit.caret },
})

/** So much typing a crash may cost. */
const COPY_EVERY_MS = 30_000

/** Edits whose view has gone and whose text is still being read, by conversation. */
const parking = new Map<string, Promise<void>>()

/** One edit of a document, from its start to its save, and the note that says how it went. */
export const useDocEdit = ({ client, sessionKey, onSaved }: Options) => {
  const [edit, setEdit] = useState<DocEdit>()
  const [note, setNote] = useState<DocNote>()
  const fail = useSay(useCallback((text) => setNote({ tone: 'failed', text }), []))
  const [busy, setBusy] = useState<'saving' | 'switching'>()
  /** An edit that the person cancelled. */
  const [dropped, setDropped] = usePassing<DocEdit>(UNDO_MS)
  const key = `${draftKeyOf(client, sessionKey)}:doc`
  /** A kept edit is being read back, which takes seconds for a long document. Undefined until that is known. */
  const [returning, setReturning] = useState<boolean>()
  const running = useRef<Running>(undefined)

  const change = (fields: Partial<DocEdit>) => setEdit((now) => now && { ...now, ...fields })
  const readWith = (reader: DocReader) => {
    if (running.current) running.current.reader = reader
  }
  const reopen = (mode: DocEdit['mode'], source: string) => {
    readWith(plainReader(source))
    setEdit((now) => now && { ...now, mode, source, gen: now.gen + 1, caret: undefined })
  }
  const leave = (last?: DocNote) => {
    running.current = undefined
    crashCopies.put(key, undefined)
    setEdit(undefined)
    setNote(last)
  }

  const park = useEffectEvent((under: string) => {
    const mine = running.current
    if (!edit || !mine) return
    const keep = async () => {
      const source = await mine.reader.text()
      await mine.saving
      if (source !== mine.stored) keptWork.put(under, leftAt(edit, mine, source))
      crashCopies.put(under, undefined)
    }
    const kept = keep().finally(() => parking.delete(under))
    parking.set(under, kept)
    lastWork.add(kept)
  })
  useEffect(() => {
    let mounted = true
    const takeUp = (from: Pick<typeof keptWork, 'take'> = keptWork) => {
      const left = running.current || !mounted ? undefined : from.take<DocEdit>(key)
      if (!left) return
      running.current = { reader: plainReader(left.source) }
      setEdit(left)
      crashCopies.put(key, left)
    }
    setReturning(parking.has(key) || undefined)
    Promise.resolve(parking.get(key))
      .then(() => takeUp())
      .then(() => crashCopies.isHeld(key))
      .then((held) => held || takeUp(crashCopies))
      .catch((error: Error) => mounted && setNote({ tone: 'failed', text: error.message }))
      .finally(() => mounted && setReturning(false))
    const stop = keptWork.onLeft(key, () => takeUp())
    return () => {
      mounted = false
      stop()
      park(key)
    }
  }, [key])

  const copy = useEffectEvent(async (isOpen: () => boolean) => {
    const mine = running.current
    const version = mine?.reader.version()
    if (!edit || !mine || version === mine.copied) return
    mine.copied = version
    const source = await mine.reader.text()
    if (!isOpen() || running.current !== mine || source === mine.stored) return
    crashCopies.put(key, leftAt(edit, mine, source))
  })
  const isEditing = edit !== undefined
  useEffect(() => {
    if (!isEditing) return
    let open = true
    const release = crashCopies.hold(key)
    const timer = setInterval(() => copy(() => open).catch(() => {}), COPY_EVERY_MS) // a failed editor tells it
    return () => {
      open = false
      clearInterval(timer)
      Promise.resolve(parking.get(key)).then(release, release)
    }
  }, [isEditing, key])

  /** One at a time. The task asks `ended` after each wait, since the person may have cancelled. */
  const action =
    (
      kind: 'saving' | 'switching',
      task: (edit: DocEdit, mine: Running, ended: () => boolean) => Promise<void>,
    ) =>
    async () => {
      const mine = running.current
      if (!edit || !mine || busy) return
      setBusy(kind)
      try {
        await task(edit, mine, () => running.current !== mine)
      } catch (error) {
        fail((error as Error).message, { name: edit.name, kept: true })
      } finally {
        setBusy(undefined)
      }
    }

  const save = action('saving', async ({ name, base }, mine, ended) => {
    const sent = mine.reader.version()
    const sending = mine.reader.text().then(async (markdown) => {
      if (ended()) return
      const answer = await client.call('doc.save', { sessionKey, name, markdown, base })
      mine.base = answer.doc.updatedAt
      if (!answer.conflict) mine.stored = markdown
      return answer
    })
    mine.saving = sending.catch(() => {}) // the failure is told below
    const answer = await sending
    if (!answer) return
    const { doc, conflict } = answer
    // The reading view must not show the old text again.
    if (!conflict) await onSaved?.()
    if (ended()) return
    change({ base: doc.updatedAt })
    if (conflict) fail(DOC_COPY.docConflict, { name })
    else if (mine.reader.version() === sent) leave({ tone: 'done', text: DOC_COPY.docSaved })
    else setNote(undefined) // the person has typed on, and that is not saved yet
  })

  const switchMode = action('switching', async ({ mode }, mine, ended) => {
    // What is typed while the text is being read must come along.
    while (!ended()) {
      const version = mine.reader.version()
      const text = await mine.reader.text()
      if (!ended() && mine.reader.version() === version) return reopen(mode === 'rich' ? 'raw' : 'rich', text)
    }
  })

  return {
    edit,
    note,
    setNote,
    busy,
    returning,
    save,
    switchMode,
    /** The editor tells how its text is read. */
    readWith,
    start: ({ name, markdown, updatedAt }: DocFile) => {
      if (parking.has(key)) return // the kept edit is about to open
      running.current = { reader: plainReader(markdown), stored: markdown }
      setEdit({ name, base: updatedAt, mode: 'rich', source: markdown, gen: 1 })
      setNote(undefined)
    },
    cancel: async () => {
      const mine = running.current
      // Called before the editor goes, which may fail at it.
      const text = mine?.reader.text().catch(() => mine.stored)
      leave()
      if (!edit || !mine || (await text) === mine.stored) return
      setDropped(leftAt(edit, mine, (await text) ?? ''))
    },
    dropped: edit ? undefined : dropped,
    takeBack: (again: DocEdit) => {
      running.current = { reader: plainReader(again.source) }
      setEdit({ ...again, gen: again.gen + 1 })
      setDropped(undefined)
    },
    /** The editor can fail in the middle of a long text, when the person has typed already. */
    editorFailed: async () => {
      const mine = running.current
      if (!edit || !mine) return
      const text = await mine.reader.text().catch(() => edit.source)
      if (running.current !== mine) return
      reopen('raw', text)
      setNote({ tone: 'failed', text: DOC_COPY.docEditorFailed })
    },
  }
}
