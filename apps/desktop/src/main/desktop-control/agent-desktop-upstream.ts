import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import type { CallToolResult, Tool } from '@modelcontextprotocol/sdk/types.js'
import type { Fields } from '@pelmoria/contract'

const CALL_MS = 300_000

/** The way to the screen and its accessibility service. The protocol's kit adds the basics, such as PATH and HOME. */
const DESKTOP_VARIABLE =
  /^(DISPLAY|WAYLAND_DISPLAY|XAUTHORITY|DBUS_\w+|AT_SPI_\w+|XDG_\w+|LANG|LC_\w+|TMPDIR)$/

const closedError = () => new Error('Desktop control has been closed.')

/** The control program `agent-desktop`: a plain instance, and a headed one for physical input. Each starts on first use. */
export class AgentDesktopUpstream {
  /** By whether the instance is headed. */
  private readonly slots = new Map<boolean, Promise<Client>>()
  /** Also those that their program has yet to answer, for which a quit must not wait. */
  private readonly clients = new Set<Client>()
  private closed = false

  constructor(private readonly bin: string) {}

  client(headed: boolean): Promise<Client> {
    if (this.closed) return Promise.reject(closedError())
    const known = this.slots.get(headed)
    if (known) return known
    const vacate = () => {
      if (this.slots.get(headed) === connection) this.slots.delete(headed)
    }
    const connection = this.connect(headed, vacate)
    connection.catch(vacate)
    this.slots.set(headed, connection)
    return connection
  }

  async list(): Promise<Tool[]> {
    const client = await this.client(false)
    const tools: Tool[] = []
    let cursor: string | undefined
    do {
      const page = await client.listTools({ cursor })
      tools.push(...page.tools)
      cursor = page.nextCursor
    } while (cursor)
    return tools
  }

  async call(name: string, args: Fields, headed: boolean, signal?: AbortSignal): Promise<CallToolResult> {
    const client = await this.client(headed)
    const result = await client.callTool({ name, arguments: args }, undefined, { timeout: CALL_MS, signal })
    return result as CallToolResult
  }

  /** For good: a call that comes late in the quit must not start another child. */
  async close(): Promise<void> {
    this.closed = true
    this.slots.clear()
    await Promise.allSettled([...this.clients].map((client) => client.close()))
  }

  private async connect(headed: boolean, onClose: () => void): Promise<Client> {
    const [{ Client }, { StdioClientTransport }] = await Promise.all([
      import('@modelcontextprotocol/sdk/client/index.js'),
      import('@modelcontextprotocol/sdk/client/stdio.js'),
    ])
    if (this.closed) throw closedError()
    const env = Object.entries(process.env).flatMap(([name, value = '']) =>
      DESKTOP_VARIABLE.test(name) ? [[name, value] as const] : [],
    )
    const client = new Client({ name: 'pelmoria', version: '1.0.0' })
    this.clients.add(client)
    client.onclose = () => {
      this.clients.delete(client)
      onClose()
    }
    await client.connect(
      new StdioClientTransport({
        command: this.bin,
        args: headed ? ['mcp', '--headed'] : ['mcp'],
        env: Object.fromEntries(env),
        stderr: 'ignore',
      }),
    )
    return client
  }
}
