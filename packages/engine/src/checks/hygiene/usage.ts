// Who works in which folder.
import { existsSync } from 'node:fs'
import { readdir, readFile, realpath } from 'node:fs/promises'
import { isReachable, isWithin } from '../../core'
import { runProcess } from '../../process'

const LSOF = '/usr/sbin/lsof'
const LSOF_TIMEOUT_MS = 60_000
/** How many processes are read at once; each takes a file descriptor. */
const PROC_BATCH = 32
const RUST_TOOL = /^(cargo|rustc|rustdoc|rust-analyzer|clippy|sccache|rustup)/

interface RunningProcess {
  command: string
  cwd: string
}

/** A list is null when it cannot be known. */
export interface UsageSnapshot {
  now: number
  procs: RunningProcess[] | null
  /** The folders of conversations and projects. */
  inUse: string[] | null
}

/** The real path, or the path itself when it cannot be resolved. */
export const real = async (file: string): Promise<string> =>
  (await isReachable(file)) ? realpath(file).catch(() => file) : file

const readProcess = async (id: string): Promise<RunningProcess[]> => {
  try {
    const cwd = await realpath(`/proc/${id}/cwd`)
    return [{ command: (await readFile(`/proc/${id}/comm`, 'utf8')).trim(), cwd }]
  } catch {
    return [] // it has ended, or belongs to another user
  }
}

const procProcesses = async (): Promise<RunningProcess[] | null> => {
  const ids = (await readdir('/proc').catch(() => null))?.filter((entry) => /^\d+$/.test(entry))
  if (!ids) return null
  const found: RunningProcess[] = []
  while (ids.length > 0) found.push(...(await Promise.all(ids.splice(0, PROC_BATCH).map(readProcess))).flat())
  return found
}

/** In the C locale lsof prints each byte outside ASCII as \xNN. */
const unescapeBytes = (name: string) =>
  name.replace(/(?:\\x[0-9a-f]{2})+/gi, (run) => Buffer.from(run.replaceAll('\\x', ''), 'hex').toString())

const parseLsof = (output: string): RunningProcess[] => {
  const found: RunningProcess[] = []
  let command = ''
  for (const line of output.split('\n')) {
    const value = line.slice(1)
    if (line[0] === 'p') command = ''
    else if (line[0] === 'c') command = value
    else if (line[0] === 'n' && value) found.push({ command, cwd: unescapeBytes(value) })
  }
  return found
}

export const lsofProcesses = async (run = runProcess): Promise<RunningProcess[] | null> => {
  const args = ['-w', '-n', '-P', '-d', 'cwd', '-F', 'pcfn']
  const lsof = await run(existsSync(LSOF) ? LSOF : 'lsof', args, { timeout: LSOF_TIMEOUT_MS }).catch(
    () => null,
  )
  // It exits with 1 for any process that it may not read. Without a code, its list was cut short.
  return lsof && lsof.code !== null && lsof.stdout.includes('\nfcwd') ? parseLsof(lsof.stdout) : null
}

export const processes = async (): Promise<RunningProcess[] | null> => {
  if (process.platform === 'linux') return procProcesses()
  return process.platform === 'darwin' ? lsofProcesses() : null
}

/** Whether anyone, or any Rust tool, works in the folder with this real path. Null when that cannot be known. */
export const busy = async (
  root: string,
  { procs, inUse }: UsageSnapshot,
  onlyRust: boolean,
): Promise<boolean | null> => {
  const folders = onlyRust ? [] : inUse
  if (!procs || !folders) return null
  if (procs.some(({ command, cwd }) => (!onlyRust || RUST_TOOL.test(command)) && isWithin(root, cwd)))
    return true
  return (await Promise.all(folders.map(real))).some((folder) => isWithin(root, folder))
}
