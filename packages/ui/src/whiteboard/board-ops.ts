import {
  BOARD_LIMITS,
  type BoardFile,
  type BoardGroup,
  type BoardNote,
  DATE,
  type NoteColor,
  parseWholeBoard,
  serializeBoard,
  UNTITLED_GROUP,
  unreadable,
  withFields,
} from './board-file'

export interface NotePatch {
  text?: string
  color?: NoteColor
  owner?: string
  due?: string
  done?: boolean
  /** Null or empty for none. */
  group?: string | null
}

export interface NotePlace {
  id: string
  x: number
  y: number
}

export type BoardOp =
  | { op: 'add'; text: string; x: number; y: number; color?: NoteColor; group?: string }
  /** With `note`, its earlier state, the edit also applies when someone has removed the note meanwhile. */
  | { op: 'edit'; id: string; patch: NotePatch; note?: BoardNote }
  | { op: 'move'; places: NotePlace[] }
  | { op: 'remove'; ids: string[] }
  /** Each removed note, with its place in the list. */
  | { op: 'restore'; notes: readonly (readonly [at: number, note: BoardNote])[] }
  | { op: 'addGroup'; title: string; ids: string[] }
  | ({ op: 'editGroup'; id: string } & Partial<Omit<BoardGroup, 'id'>>)
  | { op: 'removeGroup'; id: string }
  | { op: 'title'; title: string }

/** The note's text or the title in the operation, if it has one. */
export const wordsOf = (op: BoardOp): string | undefined => {
  if (op.op === 'edit') return op.patch.text
  return 'title' in op ? op.title : undefined
}

/** Applies the operation to a copy. Returns the same whiteboard if the operation's target does not exist. */
export const applyBoardOp = (board: BoardFile, op: BoardOp): BoardFile => {
  switch (op.op) {
    case 'add': {
      const note = withFields<BoardNote>(
        { id: freshId(board, 'n'), text: op.text },
        { ...freePoint(board, op), color: op.color ?? 'yellow', group: existingGroup(board, op.group) },
      )
      return { ...board, notes: [...board.notes, note] }
    }
    case 'edit': {
      const changes = patchedFields(board, op.patch)
      if (!op.note || board.notes.some(({ id }) => id === op.id))
        return changeNotes(board, ({ id }) => id === op.id && changes)
      // Someone has removed the note meanwhile, so add it again.
      const group = existingGroup(board, op.note.group)
      return { ...board, notes: [...board.notes, withFields(op.note, { group, ...changes })] }
    }
    case 'move': {
      const points = new Map(op.places.map((place) => [place.id, roundedPoint(place)]))
      return changeNotes(board, ({ id }) => points.get(id))
    }
    case 'remove': {
      const notes = board.notes.filter(({ id }) => !op.ids.includes(id))
      return notes.length === board.notes.length ? board : { ...board, notes }
    }
    case 'restore': {
      const notes = [...board.notes]
      for (const [at, note] of op.notes) {
        const other = notes.find(({ id }) => id === note.id)
        if (JSON.stringify(other) === JSON.stringify(note)) continue
        // A note that was added since may have got the id of the removed one.
        const id = other ? freshId({ ...board, notes }, 'n') : note.id
        notes.splice(at, 0, withFields(note, { id, group: existingGroup(board, note.group) }))
      }
      return { ...board, notes }
    }
    case 'addGroup': {
      // The person may click again before the first group is shown. A second group would take its notes and leave it
      // empty.
      if (hasGroupWith(board, op.title, op.ids)) return board
      const group = { id: freshId(board, 'g'), title: groupTitle(op.title) }
      return changeNotes(
        { ...board, groups: [...board.groups, group] },
        ({ id }) => op.ids.includes(id) && { group: group.id, x: undefined, y: undefined },
      )
    }
    case 'editGroup': {
      if (!existingGroup(board, op.id)) return board
      const changes: Partial<BoardGroup> = op.title === undefined ? {} : { title: groupTitle(op.title) }
      for (const field of ['x', 'y', 'w', 'h'] as const) {
        const value = op[field]
        if (value !== undefined) changes[field] = Math.round(value)
      }
      const groups = board.groups.map((group) => (group.id === op.id ? { ...group, ...changes } : group))
      return { ...board, groups }
    }
    case 'removeGroup':
      if (!existingGroup(board, op.id)) return board
      return changeNotes(
        { ...board, groups: board.groups.filter(({ id }) => id !== op.id) },
        ({ group }) => group === op.id && { group: undefined },
      )
    case 'title':
      return { ...board, title: op.title.trim() }
  }
}

/** The file's text after the operations; null when it is unreadable or they change nothing. */
export const editedBoardText = (text: string, ops: readonly BoardOp[]): string | null => {
  const board = parseWholeBoard(text)
  if (unreadable(board)) return null
  const edited = serializeBoard(ops.reduce(applyBoardOp, board))
  return edited === serializeBoard(board) ? null : edited
}

/** The ids of new and changed notes and groups. Without an earlier version, nothing counts as changed. */
export const boardChanges = (before: BoardFile | undefined, next: BoardFile): Set<string> => {
  if (!before) return new Set()
  const old = new Map(itemsOf(before).map((item) => [item.id, JSON.stringify(item)]))
  const changed = itemsOf(next).filter((item) => old.get(item.id) !== JSON.stringify(item))
  return new Set(changed.map(({ id }) => id))
}

const itemsOf = ({ notes, groups }: BoardFile) => [...notes, ...groups]

const freshId = (board: BoardFile, prefix: 'n' | 'g') => {
  const used = new Set(itemsOf(board).map(({ id }) => id))
  let number = used.size + 1
  while (used.has(`${prefix}${number}`)) number++
  return `${prefix}${number}`
}

const changeNotes = (
  board: BoardFile,
  changesOf: (note: BoardNote) => Partial<BoardNote> | false | undefined,
): BoardFile => {
  const notes = board.notes.map((note) => {
    const changes = changesOf(note)
    return changes ? withFields(note, changes) : note
  })
  return notes.some((note, index) => note !== board.notes[index]) ? { ...board, notes } : board
}

const patchedFields = (board: BoardFile, { text, color, owner, due, done, group }: NotePatch) => {
  const changes: Partial<BoardNote> = {}
  if (text !== undefined) changes.text = text.slice(0, BOARD_LIMITS.text)
  if (color !== undefined) changes.color = color
  if (owner !== undefined) changes.owner = owner.trim() || undefined
  if (due !== undefined) changes.due = DATE.test(due.trim()) ? due.trim() : undefined
  if (done !== undefined) changes.done = done || undefined
  if (group !== undefined) changes.group = existingGroup(board, group)
  return changes
}

const existingGroup = ({ groups }: BoardFile, id: string | null | undefined) =>
  groups.find((group) => group.id === id)?.id

/** Whether a group with this title and exactly these notes exists. */
const hasGroupWith = ({ notes, groups }: BoardFile, title: string, ids: readonly string[]) =>
  groups.some((group) => {
    const members = notes.filter((note) => note.group === group.id)
    return (
      group.title === title && members.length === ids.length && members.every(({ id }) => ids.includes(id))
    )
  })

const groupTitle = (title: string) => title.trim() || UNTITLED_GROUP

type Point = Pick<NotePlace, 'x' | 'y'>

const roundedPoint = ({ x, y }: Point): Point => ({ x: Math.round(x), y: Math.round(y) })

/**
 * Moves the point if there is a note already. Two quick additions have the same point, and one would hide the other.
 */
const freePoint = (board: BoardFile, point: Point): Point => {
  const { x, y } = roundedPoint(point)
  const taken = board.notes.some((note) => note.x === x && note.y === y)
  return taken ? freePoint(board, { x: x + 24, y: y + 24 }) : { x, y }
}
