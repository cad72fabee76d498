// Finds out which folders are in use.
import { existsSync } from 'node:fs'
import { readdir, readFile, readlink, realpath } from 'node:fs/promises'
import { isReachable, isWithin, mountPoints } from '../../core'
import { runProcess } from '../../process'

const LSOF = '/usr/sbin/lsof'
const LSOF_TIMEOUT_MS = 60_000
/** How many processes are read at once. Each one needs a file descriptor. */
const PROC_BATCH = 32
const RUST_TOOL = /^(cargo|rustc|rustdoc|rust-analyzer|clippy|sccache|rustup)/

interface RunningProcess {
  command: string
  /** The process's working folder and the program's files. */
  places: string[]
}

/** A list is null if it cannot be read. */
export interface UsageSnapshot {
  now: number
  procs: RunningProcess[] | null
  /** The folders of conversations and projects. */
  inUse: string[] | null
}

/** The real path. Returns the path itself if it cannot be resolved. */
export const real = async (file: string): Promise<string> =>
  (await isReachable(file)) ? realpath(file).catch(() => file) : file

const readProcess = async (id: string): Promise<RunningProcess[]> => {
  // Fails if the process has ended or belongs to another user.
  const read = (link: string) => readlink(`/proc/${id}/${link}`).catch(() => [])
  const places = (await Promise.all(['cwd', 'exe'].map(read))).flat()
  const command = await readFile(`/proc/${id}/comm`, 'utf8').catch(() => '')
  return places.length > 0 ? [{ command: command.trim(), places }] : []
}

const procProcesses = async (): Promise<RunningProcess[] | null> => {
  const ids = (await readdir('/proc').catch(() => null))?.filter((entry) => /^\d+$/.test(entry))
  if (!ids) return null
  // Deleting a folder would also delete what is mounted in it, so a mount counts as a process there.
  const found: RunningProcess[] = [{ command: 'mount', places: mountPoints() }]
  while (ids.length > 0) found.push(...(await Promise.all(ids.splice(0, PROC_BATCH).map(readProcess))).flat())
  return found
}

/** lsof runs in the C locale and prints each byte outside ASCII as \xNN. */
const unescapeBytes = (name: string) =>
  name.replace(/(?:\\x[0-9a-f]{2})+/gi, (run) => Buffer.from(run.replaceAll('\\x', ''), 'hex').toString())

const parseLsof = (output: string): RunningProcess[] =>
  output.split(/^(?=p)/m).map((entry) => {
    const lines = entry.split('\n')
    const values = (key: string) => lines.flatMap((line) => (line.startsWith(key) ? line.slice(1) : []))
    return { command: values('c')[0] ?? '', places: values('n').map(unescapeBytes) }
  })

export const lsofProcesses = async (run = runProcess): Promise<RunningProcess[] | null> => {
  const args = ['-w', '-n', '-P', '-d', 'cwd,txt', '-F', 'pcfn']
  const lsof = await run(existsSync(LSOF) ? LSOF : 'lsof', args, { timeout: LSOF_TIMEOUT_MS }).catch(
    () => null,
  )
  // lsof exits with 1 if it may not read some process. Without an exit code its output may be incomplete.
  return lsof && lsof.code !== null && lsof.stdout.includes('\nfcwd') ? parseLsof(lsof.stdout) : null
}

export const processes = async (): Promise<RunningProcess[] | null> => {
  if (process.platform === 'linux') return procProcesses()
  return process.platform === 'darwin' ? lsofProcesses() : null
}

/** Whether any process, conversation or project uses the folder with this real path. Null if unknown. */
export const busy = async (root: string, { procs, inUse }: UsageSnapshot): Promise<boolean | null> => {
  if (!procs || !inUse) return null
  if (procs.some(({ places }) => places.some((place) => isWithin(root, place)))) return true
  return (await Promise.all(inUse.map(real))).some((folder) => isWithin(root, folder))
}

/** Whether a Rust tool runs in the work tree, or any program in its build cache. */
export const isCacheInUse = (root: string, cache: string, procs: RunningProcess[]): boolean =>
  procs.some(({ command, places }) =>
    places.some((place) => isWithin(cache, place) || (RUST_TOOL.test(command) && isWithin(root, place))),
  )
