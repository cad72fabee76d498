import { mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'

/** With the id of the process that made it. */
const OURS = /^pelmoria-flow-(\d+)-/

const hasEnded = (pid: number): boolean => {
  try {
    process.kill(pid, 0)
    return false
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ESRCH'
  }
}

/**
 * Makes a folder for files that only one piece of work needs. Clips are large and not every system clears its temporary
 * folder, so what killed processes have left there is removed.
 */
export const makeTempFolder = async (): Promise<string> => {
  const left = (await readdir(tmpdir())).filter((name) => {
    const [, pid] = OURS.exec(name) ?? []
    return pid && hasEnded(Number(pid))
  })
  const folders = left.map((name) => path.join(tmpdir(), name))
  await Promise.allSettled(folders.map((folder) => rm(folder, { recursive: true, force: true })))
  return mkdtemp(path.join(tmpdir(), `pelmoria-flow-${process.pid}-`))
}
