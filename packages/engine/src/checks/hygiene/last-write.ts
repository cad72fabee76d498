import { readFile, stat } from 'node:fs/promises'
import path from 'node:path'

const modifiedAt = (file: string): Promise<number> =>
  stat(file).then(
    ({ mtimeMs }) => mtimeMs,
    () => 0,
  )

/**
 * The time of the reflog's last entry. The file's own time is newer after git's garbage collection, which rewrites it.
 */
const lastReflog = async (file: string): Promise<number> => {
  const log = (await readFile(file, 'utf8').catch(() => '')).trimEnd()
  const [, seconds] = /> (\d+) [+-]\d{4}(?:\t|$)/.exec(log.slice(log.lastIndexOf('\n') + 1)) ?? []
  return seconds ? Number(seconds) * 1000 : modifiedAt(file)
}

/** When git last changed something in a work tree, given its git folder. 0 if unknown. */
export const lastGitWrite = async (gitDir: string): Promise<number> =>
  Math.max(
    await modifiedAt(path.join(gitDir, 'HEAD')),
    await modifiedAt(path.join(gitDir, 'index')),
    await lastReflog(path.join(gitDir, 'logs', 'HEAD')),
  )
