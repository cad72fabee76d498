import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fields, type TodoItem } from '@pelmoria/contract'
import { byName } from '../core'
import { orderedTodos, todoItem } from './todos'

const MAX_FILES = 400

const readTask = async (folder: string, name: string): Promise<TodoItem[]> => {
  try {
    const item = todoItem(fields(JSON.parse(await readFile(join(folder, name), 'utf8'))))
    return item && name === `${item.id}.json` ? [item] : []
  } catch {
    return [] // the agent may be writing or deleting the file
  }
}

/** Reads the agent's to-do list of a conversation; null if its folder cannot be read. */
export const readTodoDir = async (configDir: string, conversationId: string): Promise<TodoItem[] | null> => {
  if (!/^[A-Za-z0-9_-]{1,80}$/.test(conversationId)) return null
  const folder = join(configDir, 'tasks', conversationId)
  const names = await readdir(folder).catch(() => null)
  if (!names) return null
  const tasks = names.filter((name) => /^[A-Za-z0-9_-]{1,40}\.json$/.test(name)).sort(byName)
  const files = tasks.slice(-MAX_FILES) // the latest ones, since the agent never deletes any
  return orderedTodos((await Promise.all(files.map((name) => readTask(folder, name)))).flat())
}
