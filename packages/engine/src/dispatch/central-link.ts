import type { ChildProcess } from 'node:child_process'
import { fields, parseJson, text } from '@pelmoria/contract'
import { bounded } from '../core'
import { readLines } from '../process'

const EXIT_MS = 3000

interface WaitingCall {
  resolve(result: unknown): void
  reject(error: Error): void
}

/**
 * Runs "dispatch-central", the process to which the agents on remote PCs connect. Each line of its input and output is
 * a JSON record; replies are matched by their id.
 */
export class CentralLink {
  private child: ChildProcess | undefined
  private lastId = 0
  private readonly waiting = new Map<unknown, WaitingCall>()
  /** Every child that is still running, with the promise of its end. */
  private readonly living = new Map<ChildProcess, Promise<void>>()

  constructor(private readonly spawn: () => ChildProcess) {}

  get running(): boolean {
    return this.child !== undefined
  }

  /**
   * Resolves with the central's reply, and rejects if the central ends before. Starts the central if it is not running.
   */
  call(op: string, more: object = {}): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const child = this.ensureRunning()
      const id = ++this.lastId
      this.waiting.set(id, { resolve, reject })
      child.stdin?.write(`${JSON.stringify({ ...more, id, op })}\n`)
    })
  }

  /** Ends the central's process, and kills it if that takes too long. */
  async close(): Promise<void> {
    if (this.child) this.fail(this.child, 'closed')
    await Promise.all(
      [...this.living].map(([child, end]) => bounded(end, { ms: EXIT_MS }).catch(() => child.kill())),
    )
  }

  private ensureRunning(): ChildProcess {
    if (this.child) return this.child
    const child = this.spawn()
    this.child = child
    if (child.stdout) readLines(child.stdout, (line) => this.receive(child, line))
    child.stdin?.on('error', () => this.fail(child, 'the central stopped'))
    child.on('error', ({ message }) => this.fail(child, `the central could not start (${message})`))
    // Wait for "close", not "exit": the last line, which may explain the failure, can arrive after "exit".
    const end = new Promise<void>((resolve) =>
      child.on('close', (code) => {
        this.fail(child, `the central stopped (${code})`)
        this.living.delete(child)
        resolve()
      }),
    )
    this.living.set(child, end)
    return child
  }

  private receive(child: ChildProcess, line: string): void {
    const { id, ok, result, error } = fields(parseJson(line))
    // A record with this id tells why the central cannot start.
    if (id === 0 && ok === false) this.fail(child, String(error))
    const call = this.waiting.get(id)
    this.waiting.delete(id)
    if (ok === true) call?.resolve(result)
    else call?.reject(new Error(text(error) ?? 'dispatch error'))
  }

  /**
   * Rejects open calls and closes the child's input, which ends it. Otherwise the next child would use the same state
   * at the same time.
   */
  private fail(child: ChildProcess, why: string): void {
    if (child !== this.child) return
    this.child = undefined
    child.stdin?.end()
    for (const { reject } of this.waiting.values()) reject(new Error(`지시함: ${why}`))
    this.waiting.clear()
  }
}
