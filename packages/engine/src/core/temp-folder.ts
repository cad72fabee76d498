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

/** The folders of that name whose processes were killed. The process id follows the name. */
const leftFolders = async (name: string, place: string): Promise<string[]> => {
  const entries = (await readdir(place)).filter((entry) => {
    const [, pid] = /^(\d+)-/.exec(entry.slice(name.length)) ?? []
    return entry.startsWith(name) && pid && hasEnded(Number(pid))
  })
  return entries.map((entry) => path.join(place, entry))
}

/** Makes a folder for the files of one piece of work. What killed processes have left goes first: it can be large. */
export const makeTempFolder = async (name: string, place = tmpdir()): Promise<string> => {
  await Promise.all((await leftFolders(name, place)).map(removeTempFolder))
  return mkdtemp(path.join(place, `${name}${process.pid}-`))
}

/** Never fails: a program that was stopped may still hold a file, which then goes with the next process. */
export const removeTempFolder = (folder: string): Promise<void> =>
  rm(folder, { recursive: true, force: true, maxRetries: 3 }).catch(() => {})

/** Gives the work a folder of its own and removes it afterwards. */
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
