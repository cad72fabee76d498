import type { EngineClient, WorkFile } from '@pelmoria/contract'
import { useState } from 'react'
import { useWork } from '../../work-files/use-work'
import { useWorkSave } from '../../work-files/use-work-save'
import {
  emptySheet,
  parseSheet,
  type SheetFile,
  serializeSheet,
  type UnreadableSheet,
  unreadableSheet,
} from '../file/sheet-file'
import { applySheetOp, type SheetOp } from '../file/sheet-op'
import { SHEET_COPY } from '../texts'
import { FreshMarks } from './fresh-marks'

type Parsed = SheetFile | UnreadableSheet

export type Sheets = ReturnType<typeof useSheets>

/** A conversation's sheet files, and the ways to change them. */
export const useSheets = (client: EngineClient, sessionKey: string) => {
  const { files, available, loaded, reload } = useWork(client, sessionKey, 'sheet')
  const save = useWorkSave(client, sessionKey, 'sheet')
  const [marks] = useState(() => new FreshMarks())
  const [parsed] = useState(() => new Map<string, { text: string; sheet: Parsed }[]>())
  const [picked, pick] = useState<string>()
  const [note, setNote] = useState<string>()
  /** The files of the saves under way. */
  const [saving, setSaving] = useState<string[]>([])

  /** Two versions of a file are kept: the listed one, and the one that is being saved. */
  const keep = (name: string, text: string, sheet: Parsed) => {
    parsed.set(name, [{ text, sheet }, ...(parsed.get(name) ?? []).slice(0, 1)])
    return sheet
  }
  const read = ({ name, text }: Pick<WorkFile, 'name' | 'text'>): Parsed =>
    parsed.get(name)?.find((version) => version.text === text)?.sheet ?? keep(name, text, parseSheet(text))

  const named = (name: string | undefined) => files.find((file) => file.name === name)

  const saveOp = async (name: string, op: SheetOp) => {
    let attempts = 0
    let edited: SheetFile | undefined
    const file = await save(name, named(name) ?? null, (text) => {
      if (text === null) return null
      const sheet = read({ name, text })
      if (unreadableSheet(sheet)) return null
      marks.willSave(undefined)
      // After a conflict this is the other writer's text, which the list may never bring.
      if (attempts++ > 0) marks.see(name, text, sheet)
      edited = applySheetOp(sheet, op)
      if (edited === sheet) return null
      const written = serializeSheet(edited)
      keep(name, written, edited)
      marks.willSave(written)
      return written
    })
    if (file && edited) marks.see(name, file.text, edited, file.updatedAt)
    await reload()
  }

  const apply = async (name: string, op: SheetOp) => {
    setNote(undefined)
    setSaving((names) => [...names, name])
    await saveOp(name, op).catch((error: Error) => setNote(error.message))
    setSaving((names) => names.slice(1))
  }

  const createFile = async () => {
    const text = serializeSheet(emptySheet(SHEET_COPY.create))
    for (let n = 1; ; n++) {
      const name = `sheet-${n}.json`
      if (named(name)) continue
      // Without a base, a file that the list does not show is a conflict and stays as it is.
      const { conflict } = await client.call('work.save', { sessionKey, kind: 'sheet', name, text })
      if (conflict) continue
      pick(name)
      return reload()
    }
  }

  const create = () => {
    setNote(undefined)
    createFile().catch((error: Error) => setNote(error.message))
  }

  /** The file to show. It does not switch under an open edit or a save. */
  const chosen = (editing: string | undefined): WorkFile | undefined =>
    named(editing) ??
    named(picked) ??
    named(saving.at(-1)) ??
    files.reduce((newest, file) => (newest && newest.updatedAt >= file.updatedAt ? newest : file), files[0])

  return { files, available, loaded, note, marks, read, chosen, pick, apply, create }
}

export const titleOf = (name: string, sheet: Parsed): string =>
  (!unreadableSheet(sheet) && sheet.title) || name.replace(/\.json$/i, '')
