/*
 * Lets a page browse and create folders while the main process waits for its choice. Asking a
 * window opens a question in a shared map; this map also decides which pages the channels answer.
 * The page then lists or makes folders, and its answer, a reload or the closing of the window
 * settles the promise and ends the access.
 */
import { mkdir, readdir, stat } from 'node:fs/promises'
import path from 'node:path'
import { FOLDER_LIST_CHANNELS, type FolderListing } from '@pelmoria/contract'
import type { AppWindow } from '../platform'
import { type Ipc, push, serve } from './serve'

const TEXTS = {
  unreadable: '이 폴더를 열 수 없어요.',
  badName: '폴더 이름으로 쓸 수 없는 이름이에요.',
  taken: '같은 이름이 이미 있어요.',
  notMade: '여기에는 폴더를 만들 수 없어요.',
}

/** Registers the folder chooser that a page draws. Returns a function that asks a window's page for a folder. */
export const registerFolderList = (
  ipc: Ipc,
): ((window: AppWindow, start: string) => Promise<string | null>) => {
  const pendingAnswers = new Map<AppWindow, (folder: string | null) => void>()

  serve(
    ipc,
    FOLDER_LIST_CHANNELS,
    { from: () => [...pendingAnswers.keys()] },
    {
      list: (_sender, folder) => listFolder(folder),
      make: (_sender, parent, name) => makeFolder(parent, name),
      // Anything but an absolute path counts as no choice and gives null.
      answer: ({ window }, folder) => pendingAnswers.get(window)?.(isAbsolute(folder) ? folder : null),
    },
  )

  return (window, start) =>
    new Promise((resolve) => {
      // An older question of the same window ends with null first. Its `answer` deletes the map
      // entry, so running it after the `set` below would remove the new question.
      pendingAnswers.get(window)?.(null)
      const answer = (folder: string | null) => {
        pendingAnswers.delete(window)
        for (const remove of unsubscribers) remove()
        resolve(folder)
      }
      const unsubscribers = (['closed', 'reloaded'] as const).map((event) =>
        window.on(event, () => answer(null)),
      )
      // The entry must exist before the page hears of the question, or its first "list" would be
      // refused.
      pendingAnswers.set(window, answer)
      push(window, FOLDER_LIST_CHANNELS, 'onAsk', start)
    })
}

const isAbsolute = (value: unknown): value is string => typeof value === 'string' && path.isAbsolute(value)

const listFolder = async (requestedPath: unknown): Promise<FolderListing> => {
  if (!isAbsolute(requestedPath)) throw new Error(TEXTS.unreadable)
  const folder = path.resolve(requestedPath)
  const entries = await readdir(folder, { withFileTypes: true }).catch((cause) => {
    throw new Error(TEXTS.unreadable, { cause })
  })
  const folders = []
  for (const entry of entries) {
    if (entry.name.startsWith('.')) continue
    const file = path.join(folder, entry.name)
    // `stat` follows a link, so a link to a folder is listed under its own name and path.
    const target = entry.isSymbolicLink() ? await stat(file).catch(() => entry) : entry // a broken link is a file
    if (target.isDirectory()) folders.push({ name: entry.name, path: file })
  }
  const { compare } = new Intl.Collator('ko', { numeric: true })
  // At the root, dirname returns the same path, and the parent becomes null.
  const parent = path.dirname(folder)
  return {
    path: folder,
    parent: parent === folder ? null : parent,
    folders: folders.sort((a, b) => compare(a.name, b.name)),
  }
}

const makeFolder = async (parent: unknown, name: unknown): Promise<string> => {
  if (!isAbsolute(parent)) throw new Error(TEXTS.notMade)
  // Rejects the empty name, ".", ".." and names with a slash or backslash, so the new folder lies
  // directly in `parent`. "..." passes this check.
  if (typeof name !== 'string' || /^\.{0,2}$|[/\\]/.test(name)) throw new Error(TEXTS.badName)
  const folder = path.join(parent, name)
  // Without the recursive option, mkdir fails with EEXIST if the name is taken, which gets its own
  // text.
  await mkdir(folder).catch((cause: NodeJS.ErrnoException) => {
    throw new Error(cause.code === 'EEXIST' ? TEXTS.taken : TEXTS.notMade, { cause })
  })
  return folder
}
