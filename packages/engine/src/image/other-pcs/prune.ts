import { mkdir, readdir, rm, stat } from 'node:fs/promises'
import path from 'node:path'
import { imageDir } from '../graph-files/image-folder'

/** For this long, a repeated request gets the stored result. */
const KEEP_MS = 7 * 24 * 60 * 60_000

/**
 * Creates the folder for other PCs' jobs and removes old files there. Saved clip jobs stay, since each has to be paid:
 * the image service asks the provider about them.
 */
export const prune = async (dir: string, now: number): Promise<void> => {
  await mkdir(dir, { recursive: true })
  await rm(path.join(dir, 'inputs'), { recursive: true, force: true })
  const results = path.join(imageDir(dir), 'results')
  const names = await readdir(results).catch(() => []) // the folder does not exist yet
  for (const name of names) {
    const file = path.join(results, name)
    if ((await stat(file)).mtimeMs < now - KEEP_MS) await rm(file)
  }
}
