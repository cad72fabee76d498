import { readdir, readFile } from 'node:fs/promises'
import { setTimeout as pause } from 'node:timers/promises'
import { killTree, signalTree } from '../../process'

/**
 * How long a command may take to exit. A git that is killed at once leaves a lock file, on which every later git fails.
 */
const CLEAR_UP_MS = 300

const readProcFile = (id: string, file: string): Promise<string> =>
  readFile(`/proc/${id}/${file}`, 'latin1').catch(() => '') // the process has ended, or belongs to another user

/** Whether the process is a shell that leads a session. `stat` is "id (name) state parent group session …". */
const isSessionShell = (id: string, stat: string): boolean => {
  const [, name = '', rest = ''] = /^\d+ \((.*)\) (.*)/.exec(stat) ?? []
  return /^(ba|z|da)?sh$/.test(name) && rest.split(' ')[3] === id
}

/**
 * Ends the shell commands of an agent program that was killed. Each runs in its own session, and only its environment
 * still names the program. Background processes of a command keep running, as they do when the agent ends normally.
 * Linux only: other systems do not show the environment of a process.
 */
export const endLeftCommands = async (program: number): Promise<void> => {
  if (process.platform !== 'linux') return
  const ids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name))
  await Promise.all(
    ids.map(async (id) => {
      if (!isSessionShell(id, await readProcFile(id, 'stat'))) return
      const environment = await readProcFile(id, 'environ')
      if (!environment.split('\0').includes(`CLAUDE_PID=${program}`)) return
      const command = { pid: Number(id) }
      signalTree(command, 'SIGTERM')
      await pause(CLEAR_UP_MS)
      killTree(command)
    }),
  )
}
