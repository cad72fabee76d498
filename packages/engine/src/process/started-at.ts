import { readFile } from 'node:fs/promises'
import { runProcess } from './run-process'

/**
 * The start time of a process, to the second; null if it has ended. Together with the id it identifies a process, since
 * ids are used again.
 */
export const startedAt = async (pid: number): Promise<number | null> => {
  const time = process.platform === 'linux' ? await timeFromKernel(pid) : Date.parse(await timeFromTool(pid))
  return Number.isNaN(time) ? null : time
}

/** The start time is field 22 of the process's "stat" file, in hundredths of a second since the machine's start. */
const timeFromKernel = async (pid: number): Promise<number> => {
  const [own = '', machine = ''] = await Promise.all(
    [`/proc/${pid}/stat`, '/proc/stat'].map((file) => readFile(file, 'latin1').catch(() => '')),
  )
  const [state, ...fields] = own.slice(own.lastIndexOf(')') + 2).split(' ')
  if (state === 'Z') return Number.NaN // ended, but its parent has not read the exit code yet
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
