// What the system tells about a running shell. Windows tells nothing.
import { readlink } from 'node:fs/promises'
import { runProcess } from '../process'

/** Where a shell is now. Empty when that is not known, or once the shell has ended. */
export const workingFolders = async (pid: number): Promise<string[]> => {
  if (process.platform === 'win32') return []
  return (process.platform === 'linux' ? folderFromKernel(pid) : folderFromTool(pid)).catch(() => [])
}

const folderFromKernel = async (pid: number): Promise<string[]> => [await readlink(`/proc/${pid}/cwd`)]

const folderFromTool = async (pid: number): Promise<string[]> => {
  const { stdout } = await runProcess('/usr/sbin/lsof', ['-a', '-p', String(pid), '-d', 'cwd', '-Fn'], {
    env: { LC_ALL: 'en_US.UTF-8' }, // or it escapes Korean names
    timeout: 2000,
  })
  return stdout.match(/(?<=^n)\/.*/gm) ?? []
}
