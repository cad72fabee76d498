import { setTimeout as pause } from 'node:timers/promises'
import { fields, records } from '@pelmoria/contract'
import { bounded } from '../../core'
import type { RpcProgram } from '../rpc'

/** Time limit for Codex to list or end commands. */
const LIMIT_MS = 1000
const POLL_MS = 50

/**
 * The running commands of Codex. Codex lists a command about 250 ms after its start, and can then end it cleanly. A
 * younger command is killed with the turn or with Codex, and a killed git leaves a lock file that blocks every later
 * git.
 */
export class RunningCommands {
  /** The thread of each running command, by the command's item id. */
  private readonly threads = new Map<string, unknown>()

  constructor(private readonly codex: RpcProgram) {}

  ids(isThread: (threadId: unknown) => boolean = () => true): string[] {
    return [...this.threads].flatMap(([id, threadId]) => (isThread(threadId) ? [id] : []))
  }

  add(id: string, threadId: unknown): void {
    this.threads.set(id, threadId)
  }

  /** Returns whether the command was running. */
  delete(id: string): boolean {
    return this.threads.delete(id)
  }

  /** Waits until Codex lists all running commands of the thread. */
  async waitUntilListed(threadId: unknown): Promise<void> {
    await poll(async () => {
      const listed = (await this.listTerminals(threadId)).map(({ itemId }) => itemId)
      return this.ids((thread) => thread === threadId).every((id) => listed.includes(id))
    })
  }

  /** Ends the running commands of the thread, except the items in `spared`. */
  async end(threadId: unknown, spared: string[]): Promise<void> {
    if (spared.length === 0) return void (await this.requestTerminals('clean', threadId))
    const endOthers = async () => {
      for (const { itemId, processId } of await this.listTerminals(threadId))
        if (!spared.includes(String(itemId)))
          await this.requestTerminals('terminate', threadId, { processId })
    }
    // Older versions of Codex can only end all commands, without exceptions.
    await endOthers().catch(() => this.requestTerminals('clean', threadId))
  }

  async endAll(): Promise<void> {
    if (this.threads.size === 0) return
    await poll(async () => {
      await Promise.all(
        [...new Set(this.threads.values())].map((threadId) => this.requestTerminals('clean', threadId)),
      )
      return this.threads.size === 0
    })
  }

  private async listTerminals(threadId: unknown): Promise<Record<string, unknown>[]> {
    return records(fields(await this.requestTerminals('list', threadId)).data)
  }

  private requestTerminals(method: string, threadId: unknown, params = {}): Promise<unknown> {
    return this.codex.request(`thread/backgroundTerminals/${method}`, { threadId, ...params })
  }
}

/** Repeats the check until it returns true, fails or the time is up. */
const poll = async (check: () => Promise<boolean>): Promise<void> => {
  let over = false
  const polling = async () => {
    while (!over && !(await check())) await pause(POLL_MS)
  }
  await bounded(polling(), { ms: LIMIT_MS }).catch(() => {})
  over = true
}
