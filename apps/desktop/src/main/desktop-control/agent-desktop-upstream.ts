import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import type { CallToolResult, Tool } from '@modelcontextprotocol/sdk/types.js'
import type { Fields } from '@pelmoria/contract'

const CALL_MS = 300_000

/**
 * The variables that the program needs to reach the screen and the accessibility service. The MCP library adds basic
 * ones such as PATH and HOME.
 */
const DESKTOP_VARIABLE =
  /^(DISPLAY|WAYLAND_DISPLAY|XAUTHORITY|DBUS_\w+|AT_SPI_\w+|XDG_\w+|LANG|LC_\w+|TMPDIR)$/

const closedError = () => new Error('Desktop control has been closed.')

/**
 * The control program `agent-desktop`. A second, headed instance does physical input. Each instance starts on first
 * use.
 */
export class AgentDesktopUpstream {
  /** The key tells whether the instance is headed. */
  private readonly connections = new Map<boolean, Promise<Client>>()
  /** Includes clients that are still connecting, so that `close` ends those too. */
  private readonly clients = new Set<Client>()
  private closed = false

  constructor(private readonly bin: string) {}

  /** Connects to one of the program's two instances. Only the headed one uses the real pointer and keyboard. */
  client(headed: boolean): Promise<Client> {
    if (this.closed) return Promise.reject(closedError())
    const known = this.connections.get(headed)
    if (known) return known
    const removeConnection = () => {
      if (this.connections.get(headed) === connection) this.connections.delete(headed)
    }
    const connection = this.connect(headed, removeConnection)
    connection.catch(removeConnection)
    this.connections.set(headed, connection)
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

  /** Closes for good: a late call during the quit must not start another child process. */
  async close(): Promise<void> {
    this.closed = true
    this.connections.clear()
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
