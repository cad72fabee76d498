import { type Editor, editorViewCtx, parserCtx } from '@milkdown/core'
import type { Node, NodeType } from '@milkdown/prose/model'
import { EditorState } from '@milkdown/prose/state'
import { inTimeSlices } from '../time-slices'
import { flushChanges } from './flush-changes'
import { readInPieces, Unreadable } from './in-pieces'
import { asLoading, findUnread, guardUnread } from './unread-blocks'

/** Little enough to be drawn between two keys. Less would only add frames, which are dear in a long document. */
const PLACED_AT_ONCE = 8000

export interface LoadedText {
  /** Settles once the text has been read to its end. */
  read: Promise<void>
  /** What was read, once all of it can be edited: the document, and the end of the text that the editor cannot show. */
  opened(): Promise<OpenedText>
}

export interface OpenedText {
  document: Node
  /** Where the text was cut as it was read: behind so many blocks, at this place in the text. */
  cuts: readonly { blocks: number; offset: number }[]
  unreadable: string
}

/** Opens a text in the editor. A long one can be seen and edited from its first piece on; the others follow. */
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
  let placing: Promise<void> | undefined

  const readPiece = async () => {
    const { value, done } = await pieces.next().catch((error) => {
      // Unless the person has replaced everything meanwhile.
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

  const placeSome = () => {
    // A caret that has just moved would be put back to where the editor last saw it.
    flushChanges(view)
    const place = findUnread(view.state.doc)
    if (!place) return
    let [to, size] = [place.from, 0]
    while (to < blocks.length && size < PLACED_AT_ONCE) size += blocks[to++]?.nodeSize ?? 0
    if (!ended && size < PLACED_AT_ONCE) return
    const tr = view.state.tr.insert(view.state.doc.content.size, blocks.slice(place.from, to))
    if (ended && to === blocks.length) tr.delete(place.at, place.at + 1)
    else tr.setNodeAttribute(place.at, 'from', to)
    view.dispatch(asLoading(tr))
  }
  function* untilPlaced() {
    while (findUnread(view.state.doc)) yield placeSome()
  }
  const placeAll = async () => {
    for await (const _ of inTimeSlices(untilPlaced())) signal.throwIfAborted()
    placing = undefined
  }
  /** Also after the person has brought unread blocks back by undoing. */
  const finish = async () => {
    if (!ended || !findUnread(view.state.doc)) return
    placing ??= placeAll()
    await placing
  }
  const readRest = async () => {
    while (!ended) {
      await readPiece()
      placeSome()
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
