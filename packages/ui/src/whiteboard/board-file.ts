// A whiteboard's JSON file, which both the AI and the person edit. Fields that are unknown here are preserved.
import { type Fields, finite, isRecord, parseJson, type WorkFile } from '@pelmoria/contract'

export const NOTE_COLORS = ['yellow', 'green', 'purple', 'pink', 'red', 'gray'] as const
export type NoteColor = (typeof NOTE_COLORS)[number]

export interface BoardNote {
  id: string
  text: string
  color: NoteColor
  /** With both `x` and `y` the note has a fixed place. Otherwise the layout places it. */
  x?: number
  y?: number
  group?: string
  owner?: string
  due?: string
  done?: true
}

export interface BoardGroup {
  id: string
  title: string
  x?: number
  y?: number
  /** The minimum size of the group's box. */
  w?: number
  h?: number
}

export interface BoardFile {
  title: string
  notes: BoardNote[]
  groups: BoardGroup[]
}

export type ParsedBoard = BoardFile | { error: string }

export const BOARD_LIMITS = { notes: 500, text: 2000, title: 120, owner: 60, id: 64 } as const
export const DATE = /^\d{4}-\d{2}-\d{2}$/
export const UNTITLED_GROUP = '묶음'

const MIN_GROUP_SIZE = 120
const NOT_JSON = 'JSON으로 읽지 못했어요'
const NOT_OBJECT = 'JSON 객체가 아니에요'
const COLOR_ALIAS = new Map<string, NoteColor>([
  ['blue', 'purple'],
  ['orange', 'yellow'],
  ['violet', 'purple'],
])

export const unreadable = (parsed: ParsedBoard): parsed is { error: string } => !('notes' in parsed)

export const emptyBoard = (title: string): BoardFile => ({ title, notes: [], groups: [] })

export const serializeBoard = (board: BoardFile): string => `${JSON.stringify(board, null, 2)}\n`

/** The whiteboard as the screens show it: repaired, and cut to `BOARD_LIMITS`. */
export const parseBoard = (text: string): ParsedBoard => readBoard(text, false)

/** Like `parseBoard`, with the same ids, but including everything that the screens leave out. For saving. */
export const parseWholeBoard = (text: string): ParsedBoard => readBoard(text, true)

export const withoutJsonEnding = (name: string): string => name.replace(/\.json$/i, '')

export const titleOf = (file: WorkFile, parsed = parseBoard(file.text)): string =>
  (!unreadable(parsed) && parsed.title) || withoutJsonEnding(file.name)

/** A copy with changed fields. Their order is preserved, new ones come last, and undefined ones are removed. */
export const withFields = <Item extends object>(item: Item | Fields, changes: Partial<Item>): Item =>
  Object.fromEntries(
    Object.entries({ ...item, ...changes }).filter(([, value]) => value !== undefined),
  ) as Item

/** With `whole`, it also keeps what the screens leave out. */
const readBoard = (json: string, whole: boolean): ParsedBoard => {
  const raw = parseJson(json)
  if (!isRecord(raw)) return { error: raw === undefined ? NOT_JSON : NOT_OBJECT }
  const cut = (text: string, max: number) => (whole ? text : text.slice(0, max))

  const rawGroups = listOf(raw.groups).filter(isRecord)
  const noteEntries = listOf(raw.notes)
  const idOf = idReader([...rawGroups, ...noteEntries.filter(isRecord)])

  const groups = rawGroups.map((group) =>
    withFields<BoardGroup>(group, {
      id: idOf(group, 'g'),
      title: cut(trimmed(group.title), BOARD_LIMITS.title) || UNTITLED_GROUP,
      x: rounded(group.x),
      y: rounded(group.y),
      w: rounded(group.w, MIN_GROUP_SIZE),
      h: rounded(group.h, MIN_GROUP_SIZE),
    }),
  )
  const groupIds = new Set(groups.map(({ id }) => id))

  const notes = noteEntries
    .slice(0, whole ? undefined : BOARD_LIMITS.notes)
    .map((entry) => (typeof entry === 'string' ? { text: entry } : entry))
    .filter(isRecord)
    .map((note) => {
      const due = trimmed(note.due)
      return withFields<BoardNote>(note, {
        id: idOf(note, 'n'),
        text: typeof note.text === 'string' ? cut(note.text, BOARD_LIMITS.text) : '',
        color: colorOf(note.color),
        x: rounded(note.x),
        y: rounded(note.y),
        group: typeof note.group === 'string' && groupIds.has(note.group) ? note.group : undefined,
        owner: cut(trimmed(note.owner), BOARD_LIMITS.owner) || undefined,
        due: due && (whole || DATE.test(due)) ? due : undefined,
        done: note.done === true || undefined,
      })
    })
  return { ...raw, title: cut(trimmed(raw.title), BOARD_LIMITS.title), notes, groups }
}

/** Returns each entry's own id if it is valid and unique, else the first free one. */
const idReader = (entries: Fields[]) => {
  const ownId = (entry: Fields) => trimmed(entry.id).slice(0, BOARD_LIMITS.id)
  const written = new Set(entries.map(ownId))
  const taken = new Set<string>()
  const last = { g: 0, n: 0 }
  return (entry: Fields, prefix: keyof typeof last) => {
    let id = ownId(entry)
    if (id === '' || taken.has(id)) {
      do id = `${prefix}${++last[prefix]}`
      while (written.has(id))
    }
    taken.add(id)
    return id
  }
}

const colorOf = (value: unknown): NoteColor =>
  NOTE_COLORS.find((color) => color === value) ??
  COLOR_ALIAS.get(typeof value === 'string' ? value.toLowerCase() : '') ??
  'yellow'

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

const rounded = (value: unknown, least = Number.NEGATIVE_INFINITY) => {
  const number = finite(value)
  return number === undefined ? undefined : Math.max(least, Math.round(number))
}
