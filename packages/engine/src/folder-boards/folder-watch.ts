import { lstatSync, readdirSync, statSync, watch } from 'node:fs'
import { join } from 'node:path'

export interface FolderWatch {
  close(): void
}

export interface WatchListener {
  /** `name` is the entry that changed, or the folder's own name when the folder itself was removed or moved. */
  changed(name?: string | null): void
  /** The watch is broken and has to be closed. */
  failed(): void
}

/** Starts watching a folder; throws when it cannot. */
export type WatchFolder = (
  folder: string,
  listener: WatchListener,
  options: { recursive: boolean },
) => FolderWatch

/** The platform's folder watch. It never keeps the process alive. */
export const watchFolder: WatchFolder = (folder, listener, { recursive }) =>
  recursive && process.platform === 'linux'
    ? watchTree(folder, listener)
    : watchNatively(folder, listener, recursive)

const watchNatively = (folder: string, listener: WatchListener, recursive = false): FolderWatch =>
  watch(folder, { recursive, persistent: false }, (_, name) => listener.changed(name)).on(
    'error',
    listener.failed,
  )

/**
 * One non-recursive watch per folder. On Linux, the recursive watch of Node.js 20 loses a file once another was renamed
 * over it, which is how editors and agents save. Links are not followed.
 */
const watchTree = (folder: string, listener: WatchListener): FolderWatch => {
  const children = new Map<string, FolderWatch>()
  // Leave out names from subfolders: one that equals this folder's own name would look like its removal.
  const childListener: WatchListener = { changed: () => listener.changed(), failed: listener.failed }
  const watchChild = (name: string): void => {
    children.get(name)?.close()
    children.delete(name)
    try {
      if (lstatSync(join(folder, name)).isDirectory())
        children.set(name, watchTree(join(folder, name), childListener))
    } catch {
      // The folder was removed meanwhile or cannot be read. The rest of the tree is still watched.
    }
  }
  const subfolders = () => readdirSync(folder, { withFileTypes: true }).filter((entry) => entry.isDirectory())
  const own = watchNatively(folder, {
    changed: (name) => {
      if (name) watchChild(name)
      listener.changed(name)
    },
    failed: listener.failed,
  })
  const close = (): void => {
    own.close()
    for (const child of children.values()) child.close()
  }
  try {
    for (const { name } of subfolders()) watchChild(name)
  } catch (error) {
    close()
    throw error
  }
  return { close }
}

/**
 * Identifies a folder, so that a later one at the same path differs; null if there is none. Inode numbers alone are
 * reused at once.
 */
export const folderIdentity = (folder: string): string | null => {
  try {
    const { dev, ino, birthtimeNs } = statSync(folder, { bigint: true })
    return `${dev}:${ino}:${birthtimeNs}`
  } catch {
    return null
  }
}
