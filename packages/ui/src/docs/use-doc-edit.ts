import type { DocFile, EngineClient } from '@pelmoria/contract'
import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { type Tone, UNDO_MS, useTemporary } from '../kit'
import { crashCopies, draftKeyOf, keptWork, lastWork, useSay } from '../unsaved'
import { DOC_COPY } from './texts'

interface DocEdit {
  name: string
  /** The file version that a save may replace. If the file has a newer one, the save reports a conflict. */
  base: number
  mode: 'rich' | 'raw'
  /** The initial text of the editor. */
  source: string
  /** Incremented for each new editor. */
  gen: number
  /** The caret's position in an edit that is restored. */
  caret?: number
}

interface DocNote {
  tone: Tone
  text: string
}

/** Reads the text from an editor. */
export interface DocReader {
  /** Returns a different value after each change. */
  version(): unknown
  /**
   * Resolves with the text to store, as it was at this call. A long document takes seconds, in which the person can go
   * on typing.
   */
  text(): Promise<string>
  caret?(): number
}

export const plainReader = (text: string): DocReader => ({ version: () => text, text: async () => text })

interface Options {
  client: EngineClient
  sessionKey: string
  onSaved?: () => unknown
}

/** The state of a running edit. It is a ref, and the editors hold the text, so that typing renders nothing here. */
interface Running {
  reader: DocReader
  /** The file's content as far as this edit knows. Undefined for a restored edit. */
  stored?: string
  /** Settles with the last save. */
  saving?: Promise<unknown>
  /** The file's version that the last save wrote. */
  base?: number
  /** Somebody else's version, which the last save found. A save may replace it while the warning of it is shown. */
  newer?: number
  /** `reader.version()` at the last crash copy. */
  copiedVersion?: unknown
}

/** The edit with its current text and caret, so that it can be restored later. */
const withCurrentText = (edit: DocEdit, { reader, base = edit.base }: Running, source: string): DocEdit => ({
  ...edit,
  ...{ base, source, caret: reader.caret?.() ?? edit.caret },
})

/** How often an unfinished edit is copied. A crash loses at most the typing since the last copy. */
const COPY_EVERY_MS = 30_000

/**
 * The edits that are still being stored after their view was unmounted, by conversation. The next view waits for them.
 */
const pendingStores = new Map<string, Promise<void>>()

/** One edit of a document from start to save, and the note about its result. */
export const useDocEdit = ({ client, sessionKey, onSaved }: Options) => {
  const [edit, setEdit] = useState<DocEdit>()
  const [note, setNote] = useState<DocNote>()
  const fail = useSay(useCallback((text) => setNote({ tone: 'failed', text }), []))
  const [busy, setBusy] = useState<'saving' | 'switching'>()
  /** The edit that the person has just cancelled and can restore. */
  const [dropped, setDropped] = useTemporary<DocEdit>(UNDO_MS)
  const key = `${draftKeyOf(client, sessionKey)}:doc`
  /** Whether an unfinished edit is still being read, which takes seconds for a long document. Undefined until known. */
  const [restoring, setRestoring] = useState<boolean>()
  const running = useRef<Running>(undefined)

  const change = (fields: Partial<DocEdit>) => setEdit((now) => now && { ...now, ...fields })
  const registerReader = (reader: DocReader) => {
    if (running.current) running.current.reader = reader
  }
  const reopen = (mode: DocEdit['mode'], source: string) => {
    registerReader(plainReader(source)) // until the new editor registers its own
    setEdit((now) => now && { ...now, mode, source, gen: now.gen + 1, caret: undefined })
  }
  const endEdit = (last?: DocNote) => {
    running.current = undefined
    crashCopies.put(key, undefined)
    setEdit(undefined)
    setNote(last)
  }

  const storeUnfinished = useEffectEvent((editKey: string) => {
    const mine = running.current
    if (!edit || !mine) return
    const storeText = async () => {
      const source = await mine.reader.text()
      await mine.saving
      if (source !== mine.stored) keptWork.put(editKey, withCurrentText(edit, mine, source))
      crashCopies.put(editKey, undefined)
    }
    const kept = storeText().finally(() => pendingStores.delete(editKey))
    pendingStores.set(editKey, kept)
    lastWork.add(kept)
  })
  useEffect(() => {
    let mounted = true
    const restoreEdit = (from: Pick<typeof keptWork, 'take'> = keptWork) => {
      const unfinished = running.current || !mounted ? undefined : from.take<DocEdit>(key)
      if (!unfinished) return
      running.current = { reader: plainReader(unfinished.source) }
      setEdit(unfinished)
      crashCopies.put(key, unfinished)
    }
    setRestoring(pendingStores.has(key) || undefined)
    Promise.resolve(pendingStores.get(key))
      .then(() => restoreEdit())
      .then(() => crashCopies.isHeld(key))
      .then((held) => held || restoreEdit(crashCopies))
      .catch((error: Error) => mounted && setNote({ tone: 'failed', text: error.message }))
      .finally(() => mounted && setRestoring(false))
    const stop = keptWork.subscribeOthers(() => restoreEdit())
    return () => {
      mounted = false
      stop()
      storeUnfinished(key)
    }
  }, [key])

  const saveCrashCopy = useEffectEvent(async (isOpen: () => boolean) => {
    const mine = running.current
    const version = mine?.reader.version()
    if (!edit || !mine || version === mine.copiedVersion) return
    mine.copiedVersion = version
    const source = await mine.reader.text()
    if (!isOpen() || running.current !== mine || source === mine.stored) return
    crashCopies.put(key, withCurrentText(edit, mine, source))
  })
  const isEditing = edit !== undefined
  useEffect(() => {
    if (!isEditing) return
    let open = true
    const release = crashCopies.hold(key)
    // Ignore failures: the editor reports them itself.
    const timer = setInterval(() => saveCrashCopy(() => open).catch(() => {}), COPY_EVERY_MS)
    return () => {
      open = false
      clearInterval(timer)
      Promise.resolve(pendingStores.get(key)).then(release, release)
    }
  }, [isEditing, key])

  /** Runs one action at a time. The task must check `ended` after each `await`, since the person may have cancelled. */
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
    const warnedOf = note?.text === DOC_COPY.docConflict ? mine.newer : undefined
    const sending = mine.reader.text().then(async (markdown) => {
      if (ended()) return
      const answer = await client.call('doc.save', { sessionKey, name, markdown, base: warnedOf ?? base })
      mine[answer.conflict ? 'newer' : 'base'] = answer.doc.updatedAt
      if (!answer.conflict) mine.stored = markdown
      return answer
    })
    mine.saving = sending.catch(() => {}) // the failure is handled below
    const answer = await sending
    if (!answer) return
    const { doc, conflict } = answer
    // Load the new text first, or the reading view would show the old one for a moment.
    if (!conflict) await onSaved?.()
    if (ended()) return
    if (conflict) return fail(DOC_COPY.docConflict, { name })
    change({ base: doc.updatedAt })
    if (mine.reader.version() === sent) endEdit({ tone: 'done', text: DOC_COPY.docSaved })
    else setNote(undefined) // the person has gone on typing, and that is not saved yet
  })

  const switchMode = action('switching', async ({ mode }, mine, ended) => {
    // Read again until the person has typed nothing meanwhile, so that no text is lost.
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
    restoring,
    save,
    switchMode,
    /** Each editor registers its reader here. */
    registerReader,
    start: ({ name, markdown, updatedAt }: DocFile) => {
      if (pendingStores.has(key)) return // an unfinished edit is about to open
      running.current = { reader: plainReader(markdown), stored: markdown }
      setEdit({ name, base: updatedAt, mode: 'rich', source: markdown, gen: 1 })
      setNote(undefined)
    },
    cancel: async () => {
      const mine = running.current
      // Read the text before the editor is unmounted.
      const text = mine?.reader.text().catch(() => mine.stored)
      endEdit()
      if (!edit || !mine || (await text) === mine.stored) return
      setDropped(withCurrentText(edit, mine, (await text) ?? ''))
    },
    dropped: edit ? undefined : dropped,
    takeBack: (again: DocEdit) => {
      running.current = { reader: plainReader(again.source) }
      setEdit({ ...again, gen: again.gen + 1 })
      setDropped(undefined)
    },
    /**
     * The editor may fail in the middle of a long text, after the person has typed. Their text opens as plain Markdown.
     */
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
