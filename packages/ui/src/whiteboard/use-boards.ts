import type { EngineClient, WorkFile } from '@pelmoria/contract'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { usePageStore } from '../kit'
import { useSay } from '../unsaved'
import { WORK_COPY } from '../work-files/texts'
import { useWork } from '../work-files/use-work'
import { useWorkSave } from '../work-files/use-work-save'
import {
  BOARD_LIMITS,
  type BoardFile,
  type BoardNote,
  emptyBoard,
  type ParsedBoard,
  parseBoard,
  parseWholeBoard,
  serializeBoard,
  unreadable,
  withoutJsonEnding,
} from './board-file'
import { type MovedItem, moveOps, newNotePoint } from './board-layout'
import { applyBoardOp, type BoardOp, editedBoardText, wordsOf } from './board-ops'
import { boardToMarkdown } from './board-text'
import { FreshMarks, markOf } from './fresh-marks'
import { BOARD_COPY } from './texts'

export interface BoardEntry {
  file: WorkFile
  parsed: ParsedBoard
  /** Absent when the file is unreadable. */
  board?: BoardFile
}

export type Boards = ReturnType<typeof useBoards>

const entryOf = (file: WorkFile): BoardEntry => {
  const parsed = parseBoard(file.text)
  return { file, parsed, board: unreadable(parsed) ? undefined : parsed }
}

/**
 * The whiteboards of one conversation, with functions that change them. `isShown` tells whether the host shows this
 * `note` now.
 */
export const useBoards = (
  client: EngineClient,
  sessionKey: string,
  onOpenDoc: ((name: string) => void) | undefined,
  isShown: (note: string) => boolean,
) => {
  const { files, available, loaded, reload } = useWork(client, sessionKey, 'board')
  const boards = useMemo(
    () => files.map(entryOf).sort((a, b) => a.file.name.localeCompare(b.file.name)),
    [files],
  )
  const [note, setNote] = useState<string>()
  const say = useSay(setNote)

  // biome-ignore lint/correctness/useExhaustiveDependencies: each conversation has its own marks
  const freshMarks = useMemo(() => new FreshMarks(), [sessionKey])
  const { marks } = usePageStore(freshMarks)
  const isFresh = useCallback((name: string, id: string) => marks.has(markOf(name, id)), [marks])
  useEffect(() => {
    for (const file of files) freshMarks.record(file)
  }, [files, freshMarks])

  /** Resolves when `boards` contains the last save. */
  const listing = useRef<Promise<void>>(undefined)
  const save = useWorkSave(client, sessionKey, 'board')
  const entry = (name: string) => boards.find(({ file }) => file.name === name)
  const report = (error: Error) => {
    setNote(error.message)
    return undefined
  }

  /** Returns whether the file was written. `onText` gets the file's text before the change. */
  const edit = async (
    name: string,
    ops: BoardOp | BoardOp[],
    onText?: (text: string) => void,
  ): Promise<boolean> => {
    const listed = entry(name)
    if (!listed) return false
    setNote(undefined)
    const words = [ops].flat().map(wordsOf).find(Boolean)
    const write = async () => {
      let tries = 0
      const mutate = (text: string | null) => {
        if (text === null) return null
        // On a retry after a conflict: the merged text will count as the person's own, so mark the other writer's
        // changes now.
        if (tries++ > 0) freshMarks.record({ name, text })
        onText?.(text)
        const edited = editedBoardText(text, [ops].flat())
        if (edited !== null) freshMarks.addOwn(edited)
        return edited
      }
      const file = await save(name, listed.file, mutate, words)
      if (!file) return false
      freshMarks.record(file)
      listing.current = reload()
      return true
    }
    try {
      return await write()
    } catch (error) {
      say((error as Error).message, { name, again: write })
      return false
    }
  }

  /** Resolves to the removed notes with their indexes in the file, which may contain more notes than the screen. */
  const remove = async (name: string, ids: string[]) => {
    let text = ''
    const written = await edit(name, { op: 'remove', ids }, (before) => {
      text = before
    })
    const board = parseWholeBoard(text)
    if (!written || unreadable(board)) return undefined
    return [...board.notes.entries()].filter(([, { id }]) => ids.includes(id))
  }

  const createFile = async () => {
    const text = serializeBoard(emptyBoard(BOARD_COPY.newName))
    for (let number = 1; ; number++) {
      const name = `board-${number}.json`
      if (entry(name)) continue
      // A save without `base` never overwrites: it reports a conflict if the file exists although the list does not
      // show it.
      const { conflict } = await client.call('work.save', { sessionKey, kind: 'board', name, text })
      if (conflict) continue
      await reload()
      return name
    }
  }

  /** Saves the new places. Resolves when the list contains them, or when saving has failed. */
  const moved = async (name: string, items: readonly MovedItem[]): Promise<void> => {
    const board = entry(name)?.board
    if (!board) return
    for (const { id } of items) freshMarks.unmark(name, id)
    if (await edit(name, moveOps(board, items))) await listing.current
  }

  /** Resolves to the note, which will be listed soon. */
  const addNote = async (name: string) => {
    const board = entry(name)?.board
    if (!board) return undefined
    if (board.notes.length >= BOARD_LIMITS.notes) return void setNote(BOARD_COPY.full(BOARD_LIMITS.notes))
    const op: BoardOp = { op: 'add', text: BOARD_COPY.newNote, ...newNotePoint(board) }
    let added: BoardNote | undefined
    const written = await edit(name, op, (text) => {
      const before = parseWholeBoard(text)
      added = unreadable(before) ? undefined : applyBoardOp(before, op).notes.at(-1)
    })
    return written ? added : undefined
  }

  /** By document name: the text that the last export wrote. */
  const exported = useRef(new Map<string, string>())
  /** The document's text that the last warning was about. */
  const warnedOf = useRef<string>(undefined)
  /**
   * Exports the whiteboard as a document of the same name. If that document exists with another text than this screen
   * has written, it is replaced only by a request that is made while the warning is shown.
   */
  const writeDoc = async (file: string) => {
    const name = `${withoutJsonEnding(file)}.md`
    const warned = isShown(BOARD_COPY.docThere(name)) ? warnedOf.current : undefined
    let text = ''
    // An empty edit, to wait until the note that the person has just typed is saved.
    await edit(file, [], (latest) => {
      text = latest
    })
    const board = parseBoard(text)
    if (unreadable(board)) return
    const doc = { sessionKey, name, markdown: boardToMarkdown(board) }
    let answer = await client.call('doc.save', doc)
    if (answer.conflict) {
      const { markdown, updatedAt } = answer.doc
      if (![warned, exported.current.get(name), doc.markdown].includes(markdown)) {
        warnedOf.current = markdown
        return setNote(BOARD_COPY.docThere(name))
      }
      answer = await client.call('doc.save', { ...doc, base: updatedAt })
    }
    if (answer.conflict) throw new Error(WORK_COPY.busy)
    exported.current.set(name, answer.doc.markdown)
    setNote(BOARD_COPY.docMade(name))
    onOpenDoc?.(name)
  }

  return {
    boards,
    available,
    loaded,
    /** A message for the host to show, and then to clear. */
    note,
    setNote,
    edit,
    remove,
    isFresh,
    /** Removes the mark of an item that somebody else has changed. */
    touch: freshMarks.unmark,
    /** Whether this screen wrote this version of the file. */
    isOwn: (file: WorkFile) => freshMarks.isOwn(file.text),
    create: () => createFile().catch(report),
    moved,
    addNote,
    toDoc: (file: string) => writeDoc(file).catch(report),
  }
}
