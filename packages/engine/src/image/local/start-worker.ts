import { rmSync } from 'node:fs'
import type { Fields } from '@pelmoria/contract'
import { cut } from '../../core'
import { LineProgram } from '../../process'
import { WORKER_COPY } from './texts'

const REASON_LENGTH = 300

export interface WorkerPlaces {
  /** The worker script. */
  script: string
  modelsRoot: string
  /** The child's home folder, for caches and temporary files. */
  scratch: string
}

interface WorkerOptions extends WorkerPlaces {
  python: string
  /** Time limit for loading the libraries. */
  startMs: number
  onMessage(message: Fields): void
}

export const startWorker = ({
  python,
  script,
  modelsRoot,
  scratch,
  startMs,
  onMessage,
}: WorkerOptions): LineProgram => {
  try {
    rmSync(scratch, { recursive: true, force: true })
  } catch {
    // On Windows, an earlier child process that has not ended yet keeps the folder in use.
  }
  /** The reason that the child process gave for its end, or the time limit that it exceeded. */
  let fatal: string | undefined
  const worker = new LineProgram(python, [script, '--models', modelsRoot], {
    scratch,
    onMessage(message) {
      if (message.type === 'fatal') fatal = reasonOf(message)
      onMessage(message)
    },
    reasonOf: ({ code, error }) => fatal ?? error?.message ?? WORKER_COPY.exited(code),
  })
  const late = setTimeout(() => {
    fatal ??= WORKER_COPY.startTimeout
    worker.kill()
  }, startMs)
  worker.ready.catch(() => {}).finally(() => clearTimeout(late))
  return worker
}

const reasonOf = ({ code, message }: Fields): string =>
  code === 'import' ? WORKER_COPY.import : cut(String(message), REASON_LENGTH)
