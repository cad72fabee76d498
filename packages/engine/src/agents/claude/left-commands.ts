import { readdir, readFile } from 'node:fs/promises'
import { setTimeout as pause } from 'node:timers/promises'
import { killTree, signalTree } from '../../process'

/** How long a command may take to clear up. Killed outright, git leaves a lock on which every later git fails. */
const CLEAR_UP_MS = 300

const read = (id: string, file: string): Promise<string> =>
  readFile(`/proc/${id}/${file}`, 'latin1').catch(() => '') // Gone meanwhile, or another user's.

/** Whether a process is a shell that leads a session, by its line "id (name) state parent group session …". */
const leadsAsShell = (id: string, stat: string): boolean => {
  const [, name = '', rest = ''] = /^\d+ \((.*)\) (.*)/.exec(stat) ?? []
  return /^(ba|z|da)?sh$/.test(name) && rest.split(' ')[3] === id
}

/**
 * Ends the shell commands that an agent program was running when it was killed. Each runs in a session of its own, so
 * nothing ties it to the program any more but its environment. Programs that a command put into the background stay,
 * as they do when the agent ends by itself. Linux only: elsewhere the environment of others cannot be read.
 */
export const endLeftCommands = async (program: number): Promise<void> => {
  if (process.platform !== 'linux') return
  const ids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name))
  await Promise.all(
    ids.map(async (id) => {
      if (!leadsAsShell(id, await read(id, 'stat'))) return
      const environment = await read(id, 'environ')
      if (!environment.split('\0').includes(`CLAUDE_PID=${program}`)) return
      const command = { pid: Number(id) }
      signalTree(command, 'SIGTERM')
      await pause(CLEAR_UP_MS)
      killTree(command)
    }),
  )
}
