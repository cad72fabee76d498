// Who works in which folder.
import { existsSync } from 'node:fs'
import { readdir, readFile, readlink, realpath } from 'node:fs/promises'
import { isReachable, isWithin, mountPoints } from '../../core'
import { runProcess } from '../../process'

const LSOF = '/usr/sbin/lsof'
const LSOF_TIMEOUT_MS = 60_000
/** How many processes are read at once; each takes a file descriptor. */
const PROC_BATCH = 32
const RUST_TOOL = /^(cargo|rustc|rustdoc|rust-analyzer|clippy|sccache|rustup)/

interface RunningProcess {
  command: string
  /** Its working folder, and the files of the program that it runs. */
  places: string[]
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
  // Each fails for a process that has ended or belongs to another user.
  const read = (link: string) => readlink(`/proc/${id}/${link}`).catch(() => [])
  const places = (await Promise.all(['cwd', 'exe'].map(read))).flat()
  const command = await readFile(`/proc/${id}/comm`, 'utf8').catch(() => '')
  return places.length > 0 ? [{ command: command.trim(), places }] : []
}

const procProcesses = async (): Promise<RunningProcess[] | null> => {
  const ids = (await readdir('/proc').catch(() => null))?.filter((entry) => /^\d+$/.test(entry))
  if (!ids) return null
  // Whoever deletes a folder deletes what is mounted in it, too.
  const found: RunningProcess[] = [{ command: 'mount', places: mountPoints() }]
  while (ids.length > 0) found.push(...(await Promise.all(ids.splice(0, PROC_BATCH).map(readProcess))).flat())
  return found
}

/** In the C locale lsof prints each byte outside ASCII as \xNN. */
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
  // It exits with 1 for any process that it may not read. Without a code, its list was cut short.
  return lsof && lsof.code !== null && lsof.stdout.includes('\nfcwd') ? parseLsof(lsof.stdout) : null
}

export const processes = async (): Promise<RunningProcess[] | null> => {
  if (process.platform === 'linux') return procProcesses()
  return process.platform === 'darwin' ? lsofProcesses() : null
}

/** Whether anyone works in the folder with this real path, or runs a program from it. Null when that cannot be known. */
export const busy = async (root: string, { procs, inUse }: UsageSnapshot): Promise<boolean | null> => {
  if (!procs || !inUse) return null
  if (procs.some(({ places }) => places.some((place) => isWithin(root, place)))) return true
  return (await Promise.all(inUse.map(real))).some((folder) => isWithin(root, folder))
}

/** Whether a Rust tool works in the work tree, or anything at all in its build cache. */
export const building = (root: string, cache: string, procs: RunningProcess[]): boolean =>
  procs.some(({ command, places }) =>
    places.some((place) => isWithin(cache, place) || (RUST_TOOL.test(command) && isWithin(root, place))),
  )
