import { mkdirSync } from 'node:fs'
import { type Fields, isRecord, parseJson } from '@pelmoria/contract'
import { modelEnv } from './model-env'
import { readLines } from './read-lines'
import { type Ending, startStoppable } from './start-stoppable'

/** The maximum length of a line. A finished picture is sent as one line. */
const LINE_MAX = 48 * 1024 * 1024
const STDERR_KEEP = 4096

interface ScriptEnding extends Ending {
  /** The end of the error output. */
  stderr: string
}

interface LineProgramOptions {
  /** The script's home folder, for caches and temporary files. */
  scratch: string
  onMessage(message: Fields): void
  /** Returns the error message for the way in which the script ended. */
  reasonOf(ending: ScriptEnding): string
}

/**
 * A Python script that runs models. It exchanges JSON messages, one per line. The first message from it has the type
 * "ready".
 */
export class LineProgram {
  /** Never rejects. */
  readonly ended: Promise<ScriptEnding & { reason: string }>
  /** Resolves when the script reports "ready". Rejects with the reason if the script ends first. */
  readonly ready: Promise<void>
  /** Kills the script and everything it has started. */
  readonly kill: () => void
  readonly #stdin

  constructor(
    python: string,
    scriptAndArgs: readonly string[],
    { scratch, onMessage, reasonOf }: LineProgramOptions,
  ) {
    mkdirSync(scratch, { recursive: true })
    const { child, ended, stop } = startStoppable(python, ['-I', ...scriptAndArgs], {
      cwd: scratch,
      env: modelEnv(scratch),
      stdio: 'pipe',
      graceMs: 0,
      inBackground: true,
    })
    this.kill = stop
    this.#stdin = child?.stdin
    this.#stdin?.on('error', () => {}) // `ended` reports the failure
    let stderr = ''
    child?.stderr?.setEncoding('utf8').on('data', (part: string) => {
      stderr = (stderr + part).slice(-STDERR_KEEP)
    })
    child?.stdout?.once('error', stop)
    this.ended = ended.then((ending) => {
      const all = { ...ending, stderr }
      return { ...all, reason: reasonOf(all) }
    })
    this.ready = new Promise((resolve, reject) => {
      void this.ended.then(({ reason }) => reject(new Error(reason)))
      const onLine = (line: string) => {
        const message = parseJson(line)
        if (!isRecord(message)) return // output of a library
        if (message.type === 'ready') resolve()
        onMessage(message)
      }
      if (child?.stdout) void readLines(child.stdout, onLine, LINE_MAX)
    })
    this.ready.catch(() => {}) // the promise may have no listener
  }

  write(message: object): void {
    this.#stdin?.write(`${JSON.stringify(message)}\n`)
  }

  /** Closes the script's input, which makes it end. Kills it if that takes longer than `ms`. */
  close(ms: number): void {
    this.#stdin?.end()
    const timer = setTimeout(this.kill, ms).unref()
    void this.ended.then(() => clearTimeout(timer))
  }
}
