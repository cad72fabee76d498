/*
 * Checks the path from a task tool's result to an operation and from there to a new list, and the
 * separate path that reads the list from task files. The first works on plain values; the second
 * needs a temporary folder.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TodoItem } from '@pelmoria/contract'
import { expect, onTestFinished, test } from 'vitest'
import { readTodoDir } from './todo-files'
import { applyTodo, todoOp } from './todos'

const item = (id: string, status: TodoItem['status'] = 'pending'): TodoItem => ({
  id,
  subject: `task ${id}`,
  status,
})

// Columns are tool, input, result and expected operation. The id "a/b" holds a forbidden
// character, so the creation is only reported as "touched". A status in the result is used even
// where the input has none.
test.for([
  [
    'TaskCreate',
    { subject: ' Buy milk ' },
    { task: { id: '3' } },
    { type: 'create', id: '3', subject: 'Buy milk' },
  ],
  ['TaskCreate', { subject: 'x' }, { task: { id: 'a/b' } }, { type: 'touched' }],
  ['TaskUpdate', { taskId: '3', status: 'completed' }, { success: false }, undefined],
  ['TaskUpdate', { taskId: '3', status: 'deleted' }, { success: true }, { type: 'delete', id: '3' }],
  [
    'TaskUpdate',
    { taskId: '3' },
    { success: true, statusChange: { to: 'in_progress' } },
    { type: 'update', id: '3', status: 'in_progress' },
  ],
  [
    'TaskUpdate',
    { taskId: '3', subject: 'New' },
    { success: true },
    { type: 'update', id: '3', subject: 'New' },
  ],
  ['TaskGet', {}, { task: { id: '3' } }, undefined],
] as const)('%s of %j answered by %j', ([tool, input, result, op]) => {
  expect(todoOp(tool, input, result, false)).toEqual(op)
  // The same result flagged as an error must never change the list.
  expect(todoOp(tool, input, result, true)).toBeUndefined()
})

// The tasks come in as 250 down to 1. Index 9 must be "10", which sorting as text would place
// right after "1". None is completed, so the limit simply cuts off 201 to 250.
test('a list keeps the first 200 tasks in the order of their numbers', () => {
  const tasks = Array.from({ length: 250 }, (_, i) => item(String(250 - i)))
  const op = todoOp('TaskList', {}, { tasks }, false)
  const ids = op?.type === 'list' ? op.items.map(({ id }) => id) : []
  expect([ids.length, ids[0], ids[9], ids.at(-1)]).toEqual([200, '1', '10', '200'])
})

// With the new task there are 204, four too many. The completed 1, 3, 4 and 5 go, while 2 stays
// because it is pending. That leaves 2, 6 and the 198 tasks from 7 to 204.
test('of more than 200 tasks the earliest completed ones are left out first', () => {
  const tasks = Array.from({ length: 203 }, (_, i) => item(String(i + 1), i === 1 ? 'pending' : 'completed'))
  const [first, second, ...others] = applyTodo(tasks, { type: 'create', id: '204', subject: 'task 204' })
  expect([first, second, others.length, others.at(-1)]).toEqual([
    item('2'),
    item('6', 'completed'),
    198,
    item('204'),
  ])
})

// "9" and "10" compare as numbers, "10" and "a" as text. Creating the existing id 9 again replaces
// it and sets it back to pending.
test('operations change a list without touching the old one', () => {
  const list = [item('9', 'completed'), item('a')]
  const created = applyTodo(list, { type: 'create', id: '10', subject: 'task 10' })
  expect(created).toEqual([item('9', 'completed'), item('10'), item('a')])
  expect(applyTodo(created, { type: 'create', id: '9', subject: 'task 9' })[0]).toEqual(item('9'))
  expect(applyTodo(created, { type: 'update', id: '10', status: 'in_progress' })[1]).toEqual(
    item('10', 'in_progress'),
  )
  expect(applyTodo(created, { type: 'delete', id: 'a' })).toEqual(created.slice(0, 2))
  expect(list).toEqual([item('9', 'completed'), item('a')])
})

// Only 9 and 10 survive: 7.json holds another id, 6 is deleted, 5 is broken JSON and `notes` lacks
// the extension. The last call would lead to the same folder, but its id contains characters that
// are refused before any path is built.
test('reads the task files of one conversation and skips what is none', async () => {
  const config = await mkdtemp(join(tmpdir(), 'pelmoria-todos-'))
  onTestFinished(() => rm(config, { recursive: true }))
  const folder = join(config, 'tasks', 'c1')
  await mkdir(folder, { recursive: true })
  const files = {
    '10.json': JSON.stringify(item('10', 'completed')),
    '9.json': JSON.stringify({ ...item('9'), subject: 'x'.repeat(350) }),
    '7.json': JSON.stringify(item('8')),
    '6.json': JSON.stringify({ ...item('6'), status: 'deleted' }),
    '5.json': '{"id":',
    notes: JSON.stringify(item('notes')),
  }
  for (const [name, content] of Object.entries(files)) await writeFile(join(folder, name), content)

  expect(await readTodoDir(config, 'c1')).toEqual([
    { id: '9', subject: 'x'.repeat(300), status: 'pending' },
    item('10', 'completed'),
  ])
  expect(await readTodoDir(config, 'c2')).toBeNull()
  expect(await readTodoDir(config, '../tasks/c1')).toBeNull()
})
