import type { EngineClient, WorkFile } from '@pelmoria/contract'
import { type RefObject, useRef, useState } from 'react'
import { unsavedEdits, useSay } from '../../unsaved'
import { useNewestFile } from '../../work-files/use-newest-file'
import { useWork } from '../../work-files/use-work'
import { useWorkSave } from '../../work-files/use-work-save'
import { emptySheet, type SheetFile, serializeSheet, unreadableSheet } from '../file/sheet-file'
import { inverseOf, type SheetOp } from '../file/sheet-op'
import { SHEET_COPY } from '../texts'
import { EditHistory, type Step } from './edit-history'
import { FreshMarks } from './fresh-marks'
import { type Parsed, PendingEdit, SheetVersions } from './sheet-versions'

export type Sheets = ReturnType<typeof useSheets>

/** A conversation's sheet files, with functions that change them. `screen` contains the grid. */
export const useSheets = (
  client: EngineClient,
  sessionKey: string,
  screen: RefObject<HTMLElement | null>,
) => {
  const { files, tooBig, available, loaded, reload } = useWork(client, sessionKey, 'sheet')
  const save = useWorkSave(client, sessionKey, 'sheet')
  const [marks] = useState(() => new FreshMarks())
  const [versions] = useState(() => new SheetVersions())
  const [history] = useState(() => new EditHistory())
  const [picked, pick] = useState<string>()
  /** The sheet that the person has just created, until it is on screen. */
  const created = useRef<string>(undefined)
  const [note, setNote] = useState<string>()
  const say = useSay(setNote)
  const [pending, setPending] = useState<PendingEdit[]>([])
  const { read } = versions

  const fileNamed = (name: string | undefined) => files.find((file) => file.name === name)

  // Do not switch to another sheet while the grid has the focus, even if the window does not: typing would change the
  // wrong sheet.
  const isInGrid = () =>
    screen.current?.querySelector('[role=grid]')?.contains(document.activeElement) === true
  const newest = useNewestFile(files, isInGrid)

  /** The file with the edits that are being saved. A failed edit disappears from the screen again. */
  const withPendingEdits = (file: WorkFile): Parsed => {
    const listed = read(file)
    if (unreadableSheet(listed)) return listed
    return pending.reduce((sheet, edit) => (edit.name === file.name ? edit.applyTo(sheet) : sheet), listed)
  }

  const saveEdit = async (edit: PendingEdit) => {
    const { name } = edit
    let attempts = 0
    let edited: SheetFile | undefined
    let lost: string | undefined
    const mutate = (text: string | null) => {
      const sheet = text === null ? undefined : read({ name, text })
      lost = edit.lostTextIn(sheet)
      if (text === null || !sheet || unreadableSheet(sheet)) return null
      marks.setOwnText(undefined)
      // After a conflict, `text` is the other writer's version. Mark its changes now, since the list of files may never
      // show that version.
      if (attempts++ > 0) marks.record(name, text, sheet)
      edited = edit.applyTo(sheet)
      if (edited === sheet) return null
      const written = serializeSheet(edited)
      versions.cache(name, written, edited)
      marks.setOwnText(written)
      return written
    }
    const file = await save(name, fileNamed(name) ?? null, mutate, edit.typedText)
    if (file && edited) marks.record(name, file.text, edited, file.updatedAt)
    if (lost) unsavedEdits.add(SHEET_COPY.lost, { name, words: lost })
    await reload()
  }

  const apply = async (name: string, op: SheetOp, step?: Step) => {
    setNote(undefined)
    const edit = new PendingEdit(name, op)
    const file = fileNamed(name)
    const sheet = file && withPendingEdits(file)
    if (sheet && !unreadableSheet(sheet)) history.add(name, inverseOf(sheet, edit.applyTo(sheet), op), step)
    setPending((edits) => [...edits, edit])
    const again = () => saveEdit(edit)
    await again().catch((error: Error) => say(error.message, { name, again }))
    setPending((edits) => edits.filter((other) => other !== edit))
  }

  /** Undoes or redoes the person's last edit. Returns the operation that it applied. */
  const applyStep = (name: string, step: Step): SheetOp | undefined => {
    const op = history.popStep(name, step)
    if (op) apply(name, op, step)
    return op
  }

  const createFile = async () => {
    const text = serializeSheet(emptySheet(SHEET_COPY.create))
    for (let n = 1; ; n++) {
      const name = `sheet-${n}.json`
      if (fileNamed(name)) continue
      // Without `base`, saving never overwrites: a file that exists but is not listed counts as a conflict.
      const { conflict } = await client.call('work.save', { sessionKey, kind: 'sheet', name, text })
      if (conflict) continue
      pick(name)
      created.current = name
      return reload()
    }
  }

  // Ignores a second press: over a slow connection to another PC, creating a sheet takes seconds.
  const creating = useRef(false)
  const create = async () => {
    if (creating.current) return
    creating.current = true
    setNote(undefined)
    await createFile().catch((error: Error) => setNote(error.message))
    creating.current = false
  }

  /** The file to show. It does not change during an edit or a save, nor while the grid has the focus. */
  const fileToShow = (editedFile: string | undefined): WorkFile | undefined =>
    available
      ? (fileNamed(editedFile) ?? fileNamed(picked) ?? fileNamed(pending.at(-1)?.name) ?? newest)
      : undefined

  return {
    files,
    tooBig,
    available,
    loaded,
    note,
    marks,
    created,
    read,
    withPendingEdits,
    fileToShow,
    hasFile: (name: string | undefined) => fileNamed(name) !== undefined,
    isInGrid,
    pick,
    apply,
    applyStep,
    create,
  }
}

export const titleOf = (name: string, sheet: Parsed): string =>
  (!unreadableSheet(sheet) && sheet.title) || name.replace(/\.json$/i, '')
