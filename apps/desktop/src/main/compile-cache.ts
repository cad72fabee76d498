import { readdir, rm, stat } from 'node:fs/promises'
import module from 'node:module'
import path from 'node:path'

const MONTH_MS = 30 * 24 * 60 * 60 * 1000

/**
 * Since 22.8, Node.js can cache the compiled code of each file that it loads. It writes the cache when the process
 * ends.
 */
const { enableCompileCache } = module as { enableCompileCache?(folder: string): unknown }

const cacheFolder = (dataFolder: string): string => path.join(dataFolder, 'compile-cache')

/** Turns the cache on. Not through the variable `NODE_COMPILE_CACHE`, which the agents' programs would inherit. */
export const useCompileCache = (dataFolder: string): void => {
  enableCompileCache?.(cacheFolder(dataFolder))
}

/**
 * Deletes old files: Node.js never removes those of earlier builds. A deleted file that is still in use is written
 * again.
 */
export const pruneCompileCache = async (dataFolder: string): Promise<void> => {
  const folder = cacheFolder(dataFolder)
  for (const name of await readdir(folder, { recursive: true }).catch(() => [])) {
    const file = path.join(folder, name)
    const status = await stat(file)
    if (status.isFile() && Date.now() - status.mtimeMs > MONTH_MS) await rm(file)
  }
}
