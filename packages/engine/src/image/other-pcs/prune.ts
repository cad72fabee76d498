import { mkdir, readdir, rm, stat } from 'node:fs/promises'
import path from 'node:path'
import { imageDir } from '../graph-files/image-folder'

const DAY_MS = 24 * 60 * 60_000
/** For this long, a repeated request gets the stored result. */
const KEEP_MS = 7 * DAY_MS

/** Creates the folder for other PCs' jobs and removes old files there. */
export const prune = async (dir: string, now: number): Promise<void> => {
  await mkdir(dir, { recursive: true })
  await rm(path.join(dir, 'inputs'), { recursive: true, force: true })
  await removeOlder(path.join(imageDir(dir), 'jobs'), now - DAY_MS)
  await removeOlder(path.join(imageDir(dir), 'results'), now - KEEP_MS)
}

const removeOlder = async (folder: string, time: number): Promise<void> => {
  const names = await readdir(folder).catch(() => []) // the folder does not exist yet
  for (const name of names) {
    const file = path.join(folder, name)
    if ((await stat(file)).mtimeMs < time) await rm(file)
  }
}
