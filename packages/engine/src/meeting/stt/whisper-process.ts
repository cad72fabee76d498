/*
 * Sends requests to a child process as messages and matches its replies to the callers.
 * transcribe() waits until the child is ready, takes the next id, stores its promise handlers in
 * #pending and writes the request. #handleAnswer() finds the entry by id, so replies may come in
 * any order. When the child ends, all open entries are rejected, and the error is kept for later
 * calls.
 */
import type { Fields } from '@pelmoria/contract'
import { LineProgram } from '../../process'
import { readSegments, requestOf, type WhisperRequest, type WhisperSegment } from './whisper-wire'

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

/**
 * One child process with the speech-to-text script. A request resolves with its answer, and rejects if the child ends
 * first.
 */
export class WhisperProcess {
  readonly #program: LineProgram
  /**
   * The key type is unknown because ids are looked up as the child sent them: 4 finds its request,
   * "4" does not.
   */
  readonly #pending = new Map<unknown, Pending>()
  #lastId = 0
  #exitError: Error | undefined

  constructor({ python, script, modelDir, threads, scratch }: WhisperOptions) {
    this.#program = new LineProgram(python, [script, '--model', modelDir, '--threads', String(threads)], {
      scratch,
      onMessage: (answer) => this.#handleAnswer(answer),
      reasonOf({ code, signal, error, stderr }) {
        const lastLines = stderr.trim().split(/\r?\n/).slice(-3).join(' | ')
        // A start error comes before the exit code, and the code before the signal. Code 1 with
        // the stderr lines a, b, c, d gives "whisper_exited:1 b | c | d".
        return `whisper_exited:${error?.message ?? code ?? signal}${lastLines && ` ${lastLines}`}`
      },
    })
    this.onExit((error) => {
      this.#exitError = error
      for (const { reject } of this.#pending.values()) reject(error)
      this.#pending.clear()
    })
  }

  /** Resolves when the model is loaded; fails if the child ends first. */
  whenReady(): Promise<void> {
    return this.#program.ready
  }

  onExit(listener: (error: Error) => void): void {
    // A listener added after the end is still called, since it hangs on a promise.
    void this.#program.ended.then(({ reason }) => listener(new Error(reason)))
  }

  async transcribe(request: WhisperRequest, onProgress?: OnProgress): Promise<WhisperSegment[]> {
    await this.whenReady()
    // Readiness stays resolved after the child has ended. Without this check a late request would
    // enter #pending after it was cleared, and would never settle.
    if (this.#exitError) throw this.#exitError
    const id = ++this.#lastId
    return new Promise((resolve, reject) => {
      // Stored before the write, so that the reply finds its entry.
      this.#pending.set(id, { resolve, reject, onProgress })
      this.#program.write(requestOf(id, request))
    })
  }

  /** Kills the child; resolves when it is gone. */
  async kill(): Promise<void> {
    this.#program.kill()
    await this.#program.ended
  }

  #handleAnswer({ type, id, sec, total, segments, error }: Fields): void {
    const pending = this.#pending.get(id)
    if (!pending) return
    if (type === 'progress') {
      if (typeof sec === 'number' && typeof total === 'number') pending.onProgress?.(sec, total)
      return
    }
    // Any reply other than progress settles the request, so a second one with the same id is
    // ignored.
    this.#pending.delete(id)
    if (type === 'result' && Array.isArray(segments)) pending.resolve(readSegments(segments))
    else pending.reject(new Error(typeof error === 'string' ? error : 'whisper_bad_answer'))
  }
}
