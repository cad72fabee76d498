// Reads the state of a running shell from the system. Not available on Windows.
import { readlink } from 'node:fs/promises'
import { runProcess } from '../process'

/** The current folder of a shell, as a list of one. Empty when it is unknown or the shell has ended. */
export const workingFolders = async (pid: number): Promise<string[]> => {
  if (process.platform === 'win32') return []
  return (process.platform === 'linux' ? folderFromKernel(pid) : folderFromLsof(pid)).catch(() => [])
}

const folderFromKernel = async (pid: number): Promise<string[]> => [await readlink(`/proc/${pid}/cwd`)]

const folderFromLsof = async (pid: number): Promise<string[]> => {
  const { stdout } = await runProcess('/usr/sbin/lsof', ['-a', '-p', String(pid), '-d', 'cwd', '-Fn'], {
    env: { LC_ALL: 'en_US.UTF-8' }, // Otherwise the program escapes Korean names.
    timeout: 2000,
  })
  return stdout.match(/(?<=^n)\/.*/gm) ?? []
}
