import { type Fields, fields, type TodoItem } from '@pelmoria/contract'
import type { TodoOp } from './agent'

/** Environment variable that turns on the agent's task tools. */
export const TODO_ENV = 'CLAUDE_CODE_ENABLE_TODO_TOOLS'
/** Task tools whose results change the list. */
export const TODO_CHANGES: readonly string[] = ['TaskCreate', 'TaskUpdate', 'TaskList']

const MAX_ITEMS = 200
const SUBJECT_MAX = 300

/**
 * Only strings pass; a numeric id such as 3 is refused.
 */
const validId = (value: unknown): string | undefined =>
  typeof value === 'string' && /^[A-Za-z0-9_-]{1,40}$/.test(value) ? value : undefined

/**
 * Trims before cutting, so a blank subject becomes undefined instead of an empty string.
 */
const subjectOf = (value: unknown): string | undefined =>
  (typeof value === 'string' && value.trim().slice(0, SUBJECT_MAX)) || undefined

/**
 * Any other value becomes "pending", even "deleted", so callers must deal with deletion first.
 */
const statusOf = (value: unknown): TodoItem['status'] =>
  value === 'in_progress' || value === 'completed' ? value : 'pending'

/** Reads one task record of the agent; undefined if it is invalid or deleted. */
export const todoItem = (task: Fields): TodoItem | undefined => {
  const id = validId(task.id)
  const subject = subjectOf(task.subject)
  return id && subject && task.status !== 'deleted'
    ? { id, subject, status: statusOf(task.status) }
    : undefined
}

/**
 * Subtraction gives NaN for ids that are not numbers and 0 for equal ones such as "7" and "07";
 * both fall through to the text comparison.
 */
const byId = (a: TodoItem, b: TodoItem): number => {
  const difference = Number(a.id) - Number(b.id)
  return difference || (a.id < b.id ? -1 : a.id > b.id ? 1 : 0)
}

/** Keeps at most `most` items. The oldest completed ones are dropped first. */
export const limitTodos = <Item extends Pick<TodoItem, 'status'>>(
  items: readonly Item[],
  most: number,
): Item[] => {
  // Counts down only at completed items, as `||` skips the rest. With five items and `most` 3 it
  // starts at 2, so the first two completed ones go. Items must therefore come oldest first. If
  // too few are completed, `slice` cuts the end.
  let surplus = items.length - most
  return items.filter(({ status }) => status !== 'completed' || surplus-- <= 0).slice(0, most)
}

export const orderedTodos = (items: readonly TodoItem[]): TodoItem[] =>
  limitTodos([...items].sort(byId), MAX_ITEMS)

/**
 * The subject in the result wins over the requested one. Without a usable id or subject, "touched"
 * still reports that something changed.
 */
const createOp = (input: Fields, result: Fields): TodoOp => {
  const task = fields(result.task)
  const id = validId(task.id)
  const subject = subjectOf(task.subject) ?? subjectOf(input.subject)
  return id && subject ? { type: 'create', id, subject } : { type: 'touched' }
}

const updateOp = (input: Fields, result: Fields): TodoOp | undefined => {
  if (result.success !== true) return undefined
  const id = validId(result.taskId) ?? validId(input.taskId)
  if (!id) return { type: 'touched' }
  const changedTo = fields(result.statusChange).to
  // Must precede `statusOf`, which would turn a deletion into "pending".
  if (input.status === 'deleted' || changedTo === 'deleted') return { type: 'delete', id }
  const status = changedTo ?? input.status
  const subject = subjectOf(input.subject)
  // Fields that did not change are left out, so that `applyTodo` keeps their old values.
  return {
    type: 'update',
    id,
    ...(status !== undefined && status !== null && { status: statusOf(status) }),
    ...(subject && { subject }),
  }
}

/**
 * Invalid or deleted entries are dropped one by one; only a result without an array gives no
 * operation.
 */
const listOp = (result: Fields): TodoOp | undefined =>
  Array.isArray(result.tasks)
    ? { type: 'list', items: orderedTodos(result.tasks.flatMap((task) => todoItem(fields(task)) ?? [])) }
    : undefined

/** The change of the list that a task tool's structured result describes. */
export const todoOp = (
  tool: string,
  input: unknown,
  result: unknown,
  isError: boolean,
): TodoOp | undefined => {
  if (isError) return undefined
  if (tool === 'TaskCreate') return createOp(fields(input), fields(result))
  if (tool === 'TaskUpdate') return updateOp(fields(input), fields(result))
  return tool === 'TaskList' ? listOp(fields(result)) : undefined
}

/** Applies one change to the list. "touched" tells no details, so the list stays as it is. */
export const applyTodo = (list: readonly TodoItem[], op: TodoOp): TodoItem[] => {
  switch (op.type) {
    case 'create': {
      // Removes an item with the same id first, so ids stay unique.
      const others = list.filter((item) => item.id !== op.id)
      return orderedTodos([...others, { id: op.id, subject: op.subject, status: 'pending' }])
    }
    case 'update':
      // Keeps the order, and an unknown id changes nothing.
      return list.map((item) =>
        item.id === op.id
          ? { ...item, status: op.status ?? item.status, subject: op.subject ?? item.subject }
          : item,
      )
    case 'delete':
      return list.filter((item) => item.id !== op.id)
    case 'list':
      return [...op.items]
    case 'touched':
      return [...list]
  }
}

/**
 * Order counts: the same items in other positions are a different list.
 */
export const sameTodos = (a: readonly TodoItem[], b: readonly TodoItem[]): boolean =>
  a.length === b.length &&
  a.every((item, i) => {
    const other = b[i]
    return item.id === other?.id && item.subject === other.subject && item.status === other.status
  })
