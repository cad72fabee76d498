import { readFile } from 'node:fs/promises'
import { runProcess } from './run-process'

/**
 * When the process began, to the second, or null once it has ended. It tells the process from a later one that got the
 * same id.
 */
export const startedAt = async (pid: number): Promise<number | null> => {
  const time = process.platform === 'linux' ? await timeFromKernel(pid) : Date.parse(await timeFromTool(pid))
  return Number.isNaN(time) ? null : time
}

/** The kernel counts in hundredths of a second since the start of the machine. */
const timeFromKernel = async (pid: number): Promise<number> => {
  const [own = '', machine = ''] = await Promise.all(
    [`/proc/${pid}/stat`, '/proc/stat'].map((file) => readFile(file, 'latin1').catch(() => '')),
  )
  const [state, ...fields] = own.slice(own.lastIndexOf(')') + 2).split(' ')
  if (state === 'Z') return Number.NaN // ended, and its parent has not looked yet
  return (Number(/^btime (\d+)/m.exec(machine)?.[1]) + Number(fields[18]) / 100) * 1000
}

const timeFromTool = async (pid: number): Promise<string> => {
  const [tool, args]: [string, string[]] =
    process.platform === 'win32'
      ? ['powershell.exe', ['-NoProfile', '-Command', `(Get-Process -Id ${pid}).StartTime.ToString('o')`]]
      : ['/bin/ps', ['-o', 'lstart=', '-p', String(pid)]]
  const { stdout } = await runProcess(tool, args, { env: { ...process.env, LC_ALL: 'C' } })
  return stdout.trim()
}
