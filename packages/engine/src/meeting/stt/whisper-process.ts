import type { ChildProcess } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { modelEnv, readLines, spawnProcess } from '../../process'
import {
  readAnswer,
  readSegments,
  requestLine,
  type WhisperRequest,
  type WhisperSegment,
} from './whisper-wire'

/** Characters of the child's error output. */
const STDERR_KEEP = 2048

export interface WhisperOptions {
  python: string
  script: string
  modelDir: string
  threads: number
  /** The child's home, for its caches and temporary files. */
  scratch: string
}

type OnProgress = (sec: number, total: number) => void

interface Pending {
  resolve(segments: WhisperSegment[]): void
  reject(error: Error): void
  onProgress?: OnProgress
}

/** One child running the speech-to-text script. A request waits until its answer or the child's end. */
export class WhisperProcess {
  readonly #child: ChildProcess
  readonly #ready: Promise<void>
  readonly #pending = new Map<unknown, Pending>()
  readonly #exitListeners: ((error: Error) => void)[] = []
  #lastId = 0
  #stderr = ''
  #exitError: Error | null = null

  constructor({ python, script, modelDir, threads, scratch }: WhisperOptions) {
    mkdirSync(scratch, { recursive: true })
    const args = ['-I', script, '--model', modelDir, '--threads', String(threads)]
    const child = spawnProcess(python, args, {
      env: modelEnv(scratch),
      stdio: 'pipe',
      // Out of the reach of the terminal's Ctrl+C, which is a quit and no failure.
      detached: process.platform !== 'win32',
    })
    this.#child = child
    this.#ready = new Promise((resolve, reject) => {
      this.onExit(reject)
      if (child.stdout) void readLines(child.stdout, (line) => this.#read(line, resolve))
    })
    this.#ready.catch(() => {}) // Nobody may be waiting for it.
    child.stdin?.on('error', () => {}) // The child's end reports the failure.
    child.stderr?.setEncoding('utf8').on('data', (text: string) => {
      this.#stderr = (this.#stderr + text).slice(-STDERR_KEEP)
    })
    child.on('error', (error) => this.#end(error.message))
    // At "exit" an answer may still be in the pipe.
    child.once('close', (code, signal) => this.#end(code ?? signal))
  }

  /** Resolves when the model is loaded; fails if the child ends first. */
  whenReady(): Promise<void> {
    return this.#ready
  }

  onExit(listener: (error: Error) => void): void {
    if (this.#exitError) listener(this.#exitError)
    else this.#exitListeners.push(listener)
  }

  async transcribe(request: WhisperRequest, onProgress?: OnProgress): Promise<WhisperSegment[]> {
    await this.#ready
    if (this.#exitError) throw this.#exitError
    const id = ++this.#lastId
    return new Promise((resolve, reject) => {
      this.#pending.set(id, { resolve, reject, onProgress })
      this.#child.stdin?.write(requestLine(id, request))
    })
  }

  /** Kills the child; resolves when it is gone. */
  kill(): Promise<void> {
    if (!this.#exitError && this.#child.pid) this.#child.kill('SIGKILL')
    return new Promise((resolve) => this.onExit(() => resolve()))
  }

  #read(line: string, onReady: () => void): void {
    const { type, id, sec, total, segments, error } = readAnswer(line)
    if (type === 'ready' && id === undefined) onReady()
    const pending = this.#pending.get(id)
    if (!pending) return
    if (type === 'progress') {
      if (typeof sec === 'number' && typeof total === 'number') pending.onProgress?.(sec, total)
      return
    }
    this.#pending.delete(id)
    if (type === 'result' && Array.isArray(segments)) pending.resolve(readSegments(segments))
    else pending.reject(new Error(typeof error === 'string' ? error : 'whisper_bad_answer'))
  }

  #end(reason: string | number | null): void {
    if (this.#exitError) return
    const lastLines = this.#stderr.trim().split(/\r?\n/).slice(-3).join(' | ')
    const error = new Error(`whisper_exited:${reason}${lastLines && ` ${lastLines}`}`)
    this.#exitError = error
    for (const { reject } of this.#pending.values()) reject(error)
    this.#pending.clear()
    for (const listener of this.#exitListeners.splice(0)) listener(error)
  }
}
