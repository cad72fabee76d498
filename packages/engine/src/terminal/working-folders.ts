import { readFile, readlink } from 'node:fs/promises'
import { runProcess } from '../process'

/** Where a shell is now. Empty when the system does not tell: on Windows, or once the shell has ended. */
export const workingFolders = async (pid: number): Promise<string[]> => {
  if (process.platform === 'win32') return []
  return (process.platform === 'linux' ? fromKernel(pid) : fromTool(pid)).catch(() => [])
}

/** Also where its foreground program is, which gets the typed keys and may be another shell. */
const fromKernel = async (pid: number): Promise<string[]> => {
  const stat = await readFile(`/proc/${pid}/stat`, 'latin1')
  const foreground = stat.slice(stat.lastIndexOf(')') + 2).split(' ')[5]
  const folders = [pid, foreground].map((id) => readlink(`/proc/${id}/cwd`).catch(() => []))
  return [...new Set((await Promise.all(folders)).flat())]
}

const fromTool = async (pid: number): Promise<string[]> => {
  const { stdout } = await runProcess('/usr/sbin/lsof', ['-a', '-p', String(pid), '-d', 'cwd', '-Fn'], {
    env: { LC_ALL: 'en_US.UTF-8' }, // or it escapes Korean names
    timeout: 2000,
  })
  return stdout.match(/(?<=^n)\/.*/gm) ?? []
}
