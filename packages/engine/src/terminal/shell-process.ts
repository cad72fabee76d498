// What the system tells about a running shell. Windows tells nothing.
import { readFile, readlink } from 'node:fs/promises'
import { runProcess } from '../process'

/** Where a shell is now. Empty when that is not known, or once the shell has ended. */
export const workingFolders = async (pid: number): Promise<string[]> => {
  if (process.platform === 'win32') return []
  return (process.platform === 'linux' ? folderFromKernel(pid) : folderFromTool(pid)).catch(() => [])
}

/** False while a program that the shell has started gets the typed keys. */
export const isInFront = async (pid: number): Promise<boolean> =>
  process.platform === 'win32' || Number(await foregroundGroup(pid).catch(() => undefined)) === pid

const foregroundGroup = async (pid: number): Promise<string | undefined> => {
  if (process.platform !== 'linux') {
    return (await runProcess('/bin/ps', ['-o', 'tpgid=', '-p', String(pid)], { timeout: 2000 })).stdout
  }
  const stat = await readFile(`/proc/${pid}/stat`, 'latin1')
  return stat.slice(stat.lastIndexOf(')') + 2).split(' ')[5]
}

const folderFromKernel = async (pid: number): Promise<string[]> => [await readlink(`/proc/${pid}/cwd`)]

const folderFromTool = async (pid: number): Promise<string[]> => {
  const { stdout } = await runProcess('/usr/sbin/lsof', ['-a', '-p', String(pid), '-d', 'cwd', '-Fn'], {
    env: { LC_ALL: 'en_US.UTF-8' }, // or it escapes Korean names
    timeout: 2000,
  })
  return stdout.match(/(?<=^n)\/.*/gm) ?? []
}
