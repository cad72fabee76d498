// A stand-in for the desktop control program `agent-desktop`. The program itself only connects its standard input and
// output to a socket of this process. So all its instances share one simulated desktop, which a test can read and
// change.
import { once } from 'node:events'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { type AddressInfo, createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { createInterface } from 'node:readline'
import { type Args, ScriptedDesktop } from './scripted-desktop'
import { TOOLS } from './tools'

const TOOLS_PER_PAGE = 10

/** The program's source text. The first line that the program sends to the socket contains its arguments. */
const programText = (
  port: number,
) => `#!${/\s/.test(process.execPath) ? '/usr/bin/env node' : process.execPath}
import('node:net').then(({ connect }) => {
  const socket = connect(${port}, '127.0.0.1')
  socket.write(JSON.stringify(process.argv.slice(2)) + '\\n')
  process.stdin.pipe(socket).pipe(process.stdout)
  process.stdin.on('end', () => process.exit())
  socket.on('close', () => process.exit(1))
})
`

interface Request {
  id?: number
  method: string
  params?: { protocolVersion?: string; cursor?: string; name?: string; arguments?: Args }
}

/** Writes the fake program to a new folder inside `parent`, and answers its calls. */
export const startAgentDesktop = async (parent = tmpdir()) => {
  const desktop = new ScriptedDesktop()
  const calls: { command: string; args: Args; headed: boolean }[] = []
  const answers: Record<string, ((args: Args) => unknown) | undefined> = {}
  const instances = new Set<Socket>()
  let listed = false

  const call = async (command: string, args: Args, headed: boolean) => {
    calls.push({ command, args, headed })
    const result = (envelope: object) => ({ content: [{ type: 'text', text: JSON.stringify(envelope) }] })
    try {
      return result({ ok: true, data: (await answers[command]?.(args)) ?? desktop.run(command, args) })
    } catch (error) {
      return { ...result({ ok: false, error: { message: (error as Error).message } }), isError: true }
    }
  }

  const answer = async ({ method, params = {} }: Request, headed: boolean) => {
    if (method === 'initialize') {
      const serverInfo = { name: 'agent-desktop', version: '0.0.0' }
      return { protocolVersion: params.protocolVersion, capabilities: { tools: {} }, serverInfo }
    }
    if (method === 'tools/list') {
      const from = Number(params.cursor ?? 0)
      const to = from + TOOLS_PER_PAGE
      listed ||= to >= TOOLS.length
      return { tools: TOOLS.slice(from, to), ...(to < TOOLS.length && { nextCursor: String(to) }) }
    }
    if (method !== 'tools/call') return {}
    return call(String(params.name).replace(/^desktop_/, ''), params.arguments ?? {}, headed)
  }

  const server = createServer((socket) => {
    instances.add(socket.setNoDelay().on('close', () => instances.delete(socket)))
    let headed = false
    const lines = createInterface({ input: socket }).on('error', () => {}) // the instance was killed
    lines.on('line', async (line) => {
      const message: string[] | Request = JSON.parse(line)
      if (Array.isArray(message)) headed = message.includes('--headed')
      else if (message.id !== undefined) {
        const result = await answer(message, headed)
        if (socket.writable) socket.write(`${JSON.stringify({ jsonrpc: '2.0', id: message.id, result })}\n`)
      }
    })
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')

  const folder = await mkdtemp(path.join(parent, 'agent-desktop-'))
  const bin = path.join(folder, 'agent-desktop')
  await writeFile(bin, programText((server.address() as AddressInfo).port), { mode: 0o700 })

  const kill = () => {
    for (const socket of instances) socket.destroy()
  }
  return {
    bin,
    /** Makes a development build of the application use this program. */
    env: { PELMORIA_AGENT_DESKTOP: bin },
    desktop,
    calls,
    /**
     * Handlers by command. Each runs before the simulated desktop, and may wait, throw, or return `data` that replaces
     * the desktop's.
     */
    answers,
    /** Whether a client has read the whole list of tools. */
    listed: () => listed,
    running: () => instances.size,
    /** Kills all running instances, as in a crash. */
    kill,
    async close() {
      server.close()
      kill()
      await rm(folder, { recursive: true, force: true })
    },
  }
}
