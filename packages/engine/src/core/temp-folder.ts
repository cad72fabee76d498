import { mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'

const hasEnded = (pid: number): boolean => {
  try {
    process.kill(pid, 0)
    return false
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ESRCH'
  }
}

/** The folders with this name whose process has ended without removing them. The name is followed by the process id. */
const leftoverFolders = async (name: string, place: string): Promise<string[]> => {
  const entries = (await readdir(place)).filter((entry) => {
    const [, pid] = /^(\d+)-/.exec(entry.slice(name.length)) ?? []
    return entry.startsWith(name) && pid && hasEnded(Number(pid))
  })
  return entries.map((entry) => path.join(place, entry))
}

/** Creates a temporary folder. First removes those that killed processes have left, since they can be large. */
export const makeTempFolder = async (name: string, place = tmpdir()): Promise<string> => {
  await Promise.all((await leftoverFolders(name, place)).map(removeTempFolder))
  return mkdtemp(path.join(place, `${name}${process.pid}-`))
}

/** Never rejects. A stopped program may still hold a file; the folder is then removed by a later process. */
export const removeTempFolder = (folder: string): Promise<void> =>
  rm(folder, { recursive: true, force: true, maxRetries: 3 }).catch(() => {})

/** Calls `work` with a temporary folder, and removes the folder afterwards. */
export const withTempFolder = async <Result>(
  name: string,
  work: (folder: string) => Promise<Result>,
): Promise<Result> => {
  const folder = await makeTempFolder(name)
  try {
    return await work(folder)
  } finally {
    await removeTempFolder(folder)
  }
}
