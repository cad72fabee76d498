import type { AddedServer, Fields } from '@pelmoria/contract'
import { type Clock, sleep } from '../core'
import { MCP_COPY } from './texts'
import { safeWebAddress } from './web-address'

const LOGIN_TIMEOUT_MS = 5 * 60_000
const POLL_MS = 1500

/** A temporary Claude program that signs in to tool servers and reports whether they are connected. */
export interface LoginChild {
  /** The result may contain a page to open, and whether the person has to do something there. */
  authenticate(server: string): Promise<Fields>
  status(): Promise<{ name: string; status: string }[]>
  close(): Promise<void>
}

interface McpLoginDeps {
  clock: Clock
  start(folder: string, accountDir: string): LoginChild
  /** Opens a page in the person's browser. */
  openUrl(url: string): unknown
}

/** Signs in to the web tool servers that the person has added. Runs at most one login for each server. */
export class McpLogin {
  private readonly running = new Map<string, LoginChild>()

  constructor(private readonly deps: McpLoginDeps) {}

  /** Resolves when the server is connected. */
  async login(
    { name, transport }: Pick<AddedServer, 'name' | 'transport'>,
    folder: string,
    accountDir: string,
  ): Promise<void> {
    if (transport !== 'http' && transport !== 'sse') throw new Error(MCP_COPY.notRemote(name))
    if (this.running.has(name)) throw new Error(MCP_COPY.busy(name))
    const child = this.deps.start(folder, accountDir)
    this.running.set(name, child)
    try {
      await this.waitUntilConnected(child, name, await this.authenticate(child, name))
    } finally {
      this.running.delete(name)
      child.close().catch(() => {}) // Ignore this error: the login has already succeeded or failed.
    }
  }

  /** Ends the running logins, which then reject. */
  async stop(): Promise<void> {
    await Promise.allSettled([...this.running.values()].map((child) => child.close()))
  }

  /** Returns whether the person has to finish the login in their browser. */
  private async authenticate(child: LoginChild, name: string): Promise<boolean> {
    const { authUrl, requiresUserAction } = await child.authenticate(name)
    if (authUrl) {
      const page = safeWebAddress(authUrl)
      if (!page) throw new Error(MCP_COPY.notWeb)
      await this.deps.openUrl(page.href)
    }
    return requiresUserAction === true
  }

  private async waitUntilConnected(child: LoginChild, name: string, needsPerson: boolean): Promise<void> {
    const { clock } = this.deps
    const deadline = clock.now() + LOGIN_TIMEOUT_MS
    for (;;) {
      const status = (await child.status()).find((server) => server.name === name)?.status
      if (status === 'connected') return
      if (status === 'failed' && !needsPerson) throw new Error(MCP_COPY.notConnected(name))
      if (clock.now() >= deadline) throw new Error(MCP_COPY.tooLate)
      await sleep(POLL_MS, { clock })
    }
  }
}
