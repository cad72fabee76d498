import type { Node, NodeProps } from '@xyflow/react'
import { memo } from 'react'
import { classes } from '../kit'
import type { BoardFile, BoardNote } from './board-file'
import { layoutBoard, NOTE_H, NOTE_W } from './board-layout'
import { FILL } from './note-fill'
import { BOARD_COPY } from './texts'

type Common = { file: string; fresh: boolean }
type NoteNodeType = Node<Common & { note: BoardNote; onOpen: (id: string) => void }, 'note'>
type GroupNodeType = Node<Common & { title: string; w: number; h: number }, 'theme'>
type BoardNode = NoteNodeType | GroupNodeType

interface Placing {
  /** Prefix of every id. */
  prefix: string
  /** Added to every position. */
  offset: { x: number; y: number }
  parentId: string
}

/** Converts a whiteboard to nodes for the canvas: its groups, then its notes. */
export const toNodes = (
  board: BoardFile,
  file: string,
  fresh: (id: string) => boolean,
  onOpen: (id: string) => void,
  { prefix, offset, parentId }: Placing,
): BoardNode[] => {
  const layout = layoutBoard(board)
  const placed = (id: string, { x, y } = { x: 0, y: 0 }) => ({
    id: prefix + id,
    parentId,
    position: { x: x + offset.x, y: y + offset.y },
  })
  const groups = board.groups.map(({ id, title }): GroupNodeType => {
    const box = layout.groups.get(id)
    const { w = 0, h = 0 } = box ?? {}
    const data = { title, file, fresh: fresh(id), w, h }
    return { ...placed(id, box), type: 'theme', zIndex: 0, width: w, height: h, data }
  })
  const notes = board.notes.map((note): NoteNodeType => {
    const data = { note, file, fresh: fresh(note.id), onOpen }
    const point = layout.notes.get(note.id)
    return { ...placed(note.id, point), type: 'note', zIndex: 1, width: NOTE_W, height: NOTE_H, data }
  })
  return [...groups, ...notes]
}

const NoteNode = ({ data: { note, fresh, onOpen }, selected }: NodeProps<NoteNodeType>) => (
  <button
    type="button"
    aria-label={note.text.trim() ? undefined : BOARD_COPY.text}
    aria-pressed={selected}
    onDoubleClick={() => onOpen(note.id)}
    onKeyDown={(event) => {
      if (event.key !== 'Enter') return
      event.preventDefault()
      onOpen(note.id)
    }}
    className={classes(
      'flex size-full cursor-[inherit] flex-col justify-between rounded-lg border-2 px-2.5 py-2 text-left text-sm/4.5 text-foreground',
      FILL[note.color],
      selected
        ? 'border-foreground'
        : fresh
          ? 'border-accent-text ring-4 ring-accent-soft'
          : 'border-foreground/5',
      note.done && 'opacity-60',
    )}
  >
    <span className={classes('line-clamp-4 wrap-anywhere whitespace-pre-wrap', note.done && 'line-through')}>
      {note.text || ' '}
    </span>
    {(note.owner || note.due) && (
      <span className="flex w-full justify-between gap-2 text-xs font-medium">
        <span className="truncate">{note.owner}</span>
        <span className="shrink-0 tabular-nums">{note.due?.slice(5)}</span>
      </span>
    )}
    {fresh && <span className="sr-only">{BOARD_COPY.changed}</span>}
  </button>
)

const GroupNode = ({ data: { title, fresh, w, h }, selected }: NodeProps<GroupNodeType>) => (
  <div
    style={{ width: w, height: h }}
    className={classes(
      'truncate rounded-2xl border-2 border-dashed bg-background/60 px-4 pt-1.5 text-base font-semibold',
      selected ? 'border-foreground' : fresh && 'border-accent-text',
    )}
  >
    {title}
  </div>
)

export const BOARD_NODE_TYPES = { note: memo(NoteNode), theme: memo(GroupNode) }
