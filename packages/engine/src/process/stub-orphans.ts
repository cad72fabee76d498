import { runProcess } from './run-process'

/** The code of a fake image worker, run by "node -e". It reports that it is ready, and then waits. */
export const WORKER_STUB = `setTimeout(() => console.log('{"type":"ready","device":"cpu","name":"stub","vram_gb":0,"torch":"x"}'), 300)
setInterval(() => {}, 1000)`

/** The process list shows a line break as its octal code. */
const STUB_TAIL = ` -e ${WORKER_STUB.replaceAll('\n', '\\012')}`

/**
 * The process ids of the fake image workers (`WORKER_STUB`) whose parent has ended. `processList` has the id, parent id
 * and command line of each process.
 */
export const stubOrphans = (processList: string): number[] =>
  processList.split('\n').flatMap((line) => {
    const [, pid, parent, command = ''] = /^ *(\d+) +(\d+) +(.+)$/.exec(line) ?? []
    const shown = command.trimEnd()
    if (parent !== '1' || !shown.endsWith(STUB_TAIL)) return []
    const program = shown.slice(0, -STUB_TAIL.length)
    return program === 'node' || program.endsWith('/node') ? [Number(pid)] : []
  })

/** On macOS, kills the fake image workers that an earlier run of the engine has left. Reports their number. */
export const reapStubOrphans = async (report: (killed: number) => void): Promise<void> => {
  if (process.platform !== 'darwin') return
  const list = await runProcess('/bin/ps', ['-axww', '-o', 'pid=,ppid=,command=']).catch(() => null)
  if (list?.code !== 0) return
  const killed = stubOrphans(list.stdout).filter((pid) => {
    try {
      return process.kill(pid, 'SIGKILL')
    } catch {
      return false // it has ended meanwhile, or belongs to another user
    }
  })
  if (killed.length) report(killed.length)
}
