import { type Editor, editorViewCtx, parserCtx } from '@milkdown/core'
import type { Node, NodeType } from '@milkdown/prose/model'
import { EditorState } from '@milkdown/prose/state'
import { inTimeSlices } from '../time-slices'
import { flushChanges } from './flush-changes'
import { readInPieces, Unreadable } from './in-pieces'
import { asProgramChange, findUnread, guardUnread } from './unread-blocks'

/**
 * The size of the blocks that are inserted at once. It is small enough to render them between two key presses. A lower
 * value means more insertions, each of which redraws a long document slowly.
 */
const INSERTED_AT_ONCE = 8000

export interface LoadedText {
  /** Settles once the whole text has been parsed and inserted. */
  read: Promise<void>
  /** Resolves once everything can be edited, with the loaded document and the rest that the editor cannot show. */
  opened(): Promise<OpenedText>
}

export interface OpenedText {
  document: Node
  /** The borders between the parsed pieces: after how many blocks, and at which offset of the text. */
  cuts: readonly { blocks: number; offset: number }[]
  unreadable: string
}

/** Opens a text in the editor. A long text can be read and edited as soon as its first piece is loaded. */
export const loadText = async (
  { ctx }: Editor,
  markdown: string,
  signal: AbortSignal,
): Promise<LoadedText> => {
  const view = ctx.get(editorViewCtx)
  const { doc: document, unread } = view.state.schema.nodes as Record<'doc' | 'unread', NodeType>
  const pieces = readInPieces(markdown, ctx.get(parserCtx))
  const blocks: Node[] = []
  const cuts = [{ blocks: 0, offset: 0 }]
  let ended = false
  let unreadable = ''
  let inserting: Promise<void> | undefined

  const readPiece = async () => {
    const { value, done } = await pieces.next().catch((error) => {
      // Keep the part that cannot be parsed, unless the person has replaced the whole document meanwhile.
      if (error instanceof Unreadable && findUnread(view.state.doc)) unreadable = markdown.slice(error.offset)
      ended = true
      throw error
    })
    signal.throwIfAborted()
    if (value) {
      blocks.push(...value.blocks)
      cuts.push({ blocks: blocks.length, offset: value.end })
    }
    ended = done === true
  }

  /** Inserts some of the blocks that were read, once there are enough. After the last one, removes the placeholder. */
  const insertSome = () => {
    // Otherwise a caret that has just moved would jump back to the editor's last known position.
    flushChanges(view)
    const placeholder = findUnread(view.state.doc)
    if (!placeholder) return
    let [to, size] = [placeholder.from, 0]
    while (to < blocks.length && size < INSERTED_AT_ONCE) size += blocks[to++]?.nodeSize ?? 0
    if (!ended && size < INSERTED_AT_ONCE) return
    const tr = view.state.tr.insert(view.state.doc.content.size, blocks.slice(placeholder.from, to))
    if (ended && to === blocks.length) tr.delete(placeholder.at, placeholder.at + 1)
    else tr.setNodeAttribute(placeholder.at, 'from', to)
    view.dispatch(asProgramChange(tr))
  }
  function* untilInserted() {
    while (findUnread(view.state.doc)) yield insertSome()
  }
  const insertAll = async () => {
    for await (const _ of inTimeSlices(untilInserted())) signal.throwIfAborted()
    inserting = undefined
  }
  /** Inserts the remaining blocks. Runs again when an undo brings the placeholder of unread blocks back. */
  const finish = async () => {
    if (!ended || !findUnread(view.state.doc)) return
    inserting ??= insertAll()
    await inserting
  }
  const readRest = async () => {
    while (!ended) {
      await readPiece()
      insertSome()
    }
    await finish()
  }

  while (blocks.length === 0) await readPiece()
  const state = EditorState.create({
    doc: document.create(null, [unread.create({ from: blocks.length }), ...blocks]),
    plugins: [...view.state.plugins, guardUnread(finish)],
  })
  view.setProps({ state, editable: () => true })
  const read = readRest()
  return {
    read,
    opened: async () => {
      await read.catch((error) => {
        if (!(error instanceof Unreadable)) throw error
      })
      await finish()
      return { document: document.create(null, blocks), cuts, unreadable }
    },
  }
}
