import type { ChildProcess } from 'node:child_process'
import { mkdirSync, rmSync } from 'node:fs'
import { type Fields, isRecord, parseJson } from '@pelmoria/contract'
import { cut } from '../../core'
import { modelEnv, readLines, spawnProcess } from '../../process'
import { WORKER_COPY } from './texts'

/** Maximum length of a line. A finished picture is one line. */
const LINE_MAX = 48 * 1024 * 1024
const STDERR_KEEP = 4096
const REASON_LENGTH = 300
/** How long the child process may take to exit when told to. */
const EXIT_MS = 3000

export interface WorkerPlaces {
  /** The worker script. */
  script: string
  modelsRoot: string
  /** The child's home folder, for caches and temporary files. */
  scratch: string
}

interface WorkerChildOptions extends WorkerPlaces {
  python: string
  /** Time limit for loading the libraries. */
  startMs: number
  onMessage(message: Fields): void
}

interface WorkerEnd {
  reason: string
  code: number | null
  /** The last part of its error output. */
  stderr: string
}

/** One process of the worker script. Both sides send JSON lines. */
export class WorkerChild {
  /** Rejects with the reason if the process ends first. */
  readonly ready: Promise<void>
  /** Never rejects. */
  readonly ended: Promise<WorkerEnd>
  readonly #child: ChildProcess
  /** The reason of the coming end, if known. */
  #fatal: string | null = null

  constructor({ python, script, modelsRoot, scratch, startMs, onMessage }: WorkerChildOptions) {
    emptyFolder(scratch)
    const child = spawnProcess(python, ['-I', script, '--models', modelsRoot], {
      cwd: scratch,
      env: modelEnv(scratch),
      stdio: 'pipe',
      // Detached from the terminal: its Ctrl+C quits the application, and is no failure of the worker.
      detached: process.platform !== 'win32',
    })
    this.#child = child

    const late = setTimeout(() => this.#killFor(WORKER_COPY.startTimeout), startMs)
    const said = new Promise<void>((resolve) => {
      const onLine = (line: string) => {
        const message = parseJson(line)
        if (!isRecord(message)) return // output of a library
        if (message.type === 'ready') {
          clearTimeout(late)
          resolve()
        } else if (message.type === 'fatal') this.#fatal = reasonOf(message)
        onMessage(message)
      }
      if (child.stdout) void readLines(child.stdout, onLine, LINE_MAX)
    })
    child.stdout?.once('error', () => this.kill())
    child.stdin?.on('error', () => {}) // "close" reports the failure
    let stderr = ''
    child.stderr?.setEncoding('utf8').on('data', (part: string) => {
      stderr = (stderr + part).slice(-STDERR_KEEP)
    })
    child.on('error', (error) => {
      this.#fatal ??= error.message
    })
    // At "exit" the last lines can still be in the pipe.
    this.ended = new Promise((resolve) => {
      child.once('close', (status) => {
        clearTimeout(late)
        // a negative code means that the process could not start
        const code = status !== null && status < 0 ? null : status
        resolve({ reason: this.#fatal ?? WORKER_COPY.exited(code), code, stderr })
      })
    })
    this.ready = Promise.race([
      said,
      this.ended.then(({ reason }) => {
        throw new Error(reason)
      }),
    ])
    this.ready.catch(() => {}) // the promise may have no listener
  }

  write(request: object): void {
    this.#child.stdin?.write(`${JSON.stringify(request)}\n`)
  }

  kill(): void {
    this.#child.kill('SIGKILL')
  }

  /** Lets it end by itself, but not for long. */
  leave(): void {
    this.write({ op: 'exit' })
    this.#child.stdin?.end()
    const timer = setTimeout(() => this.kill(), EXIT_MS).unref()
    void this.ended.then(() => clearTimeout(timer))
  }

  #killFor(reason: string): void {
    this.#fatal ??= reason
    this.kill()
  }
}

const reasonOf = ({ code, message }: Fields): string =>
  code === 'import' ? WORKER_COPY.import : cut(String(message), REASON_LENGTH)

const emptyFolder = (folder: string): void => {
  try {
    rmSync(folder, { recursive: true, force: true })
  } catch {
    // On Windows a child that has not ended yet still holds it.
  }
  mkdirSync(folder, { recursive: true })
}
