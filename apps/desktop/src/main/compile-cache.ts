import { readdir, rm, stat } from 'node:fs/promises'
import module from 'node:module'
import path from 'node:path'

const MONTH_MS = 30 * 24 * 60 * 60 * 1000

/** From 22.8 on, Node.js can keep the compiled code of each file that it loads, and writes it when the process ends. */
const { enableCompileCache } = module as { enableCompileCache?(folder: string): unknown }

const folderIn = (dataFolder: string): string => path.join(dataFolder, 'compile-cache')

/** The variable `NODE_COMPILE_CACHE` would do the same, but the agents' programs would inherit it. */
export const useCompileCache = (dataFolder: string): void => {
  enableCompileCache?.(folderIn(dataFolder))
}

/** Node.js never removes the files of earlier builds. One that is still in use is compiled and written again. */
export const pruneCompileCache = async (dataFolder: string): Promise<void> => {
  const folder = folderIn(dataFolder)
  for (const name of await readdir(folder, { recursive: true }).catch(() => [])) {
    const file = path.join(folder, name)
    const status = await stat(file)
    if (status.isFile() && Date.now() - status.mtimeMs > MONTH_MS) await rm(file)
  }
}
