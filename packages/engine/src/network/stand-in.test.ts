/*
 * Exercises the network program itself, first in this process through serve, then as separate
 * commands and a tool server. The second test stops the daemon between sending and reading a
 * message, so the message has to survive outside the daemon's memory.
 */
import { execFile } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { promisify } from 'node:util'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'
import { changeSettings, NETWORK_PROGRAM, serve } from '@pelmoria/stand-ins/network'
import { expect, onTestFinished, test } from 'vitest'
import { tempFolder } from '../../testing/temp-db'

test('the daemon gives the known proof', async () => {
  const home = tempFolder()
  // A fixed key of the bytes 0 to 31 and a fixed nonce make the proof a constant that can be
  // compared.
  writeFileSync(
    path.join(home, 'ipc.key'),
    Buffer.from(Array.from({ length: 32 }, (_, n) => n)).toString('hex'),
  )
  const { computers, close } = await serve([home])
  onTestFinished(async () => void (await close()))
  expect(await computers[0]?.call('hello', { nonce: 'ab'.repeat(32) })).toEqual({
    proof: '84c4dba6992c46a08590bfa73afd2ad185abf122911e4b22091382c82a0771e1',
  })
})

test.skipIf(process.platform === 'win32')(
  'the tool server starts the daemon, and mail outlives its restart',
  async () => {
    const home = tempFolder()
    const env = { PELMORIA_NETWORK_HOME: home }
    // The given env replaces the inherited one, and a command that exits with an error rejects and
    // fails the test.
    const run = async (command: string) =>
      (await promisify(execFile)(process.execPath, [NETWORK_PROGRAM, command], { env })).stdout.trim()
    changeSettings(home, { person: 'kim', machine: 'desk' })
    const client = new Client({ name: 'test', version: '0' })
    onTestFinished(async () => {
      await client.close()
      await run('stop')
    })
    // Proves that no daemon runs yet, so the later answer stopped means that the tool server
    // started one.
    expect(await run('stop')).toBe('not running')

    await client.connect(
      new StdioClientTransport({ command: process.execPath, args: [NETWORK_PROGRAM, 'mcp'], env }),
    )
    expect((await client.listTools()).tools).toHaveLength(4)
    await client.callTool({ name: 'send_message', arguments: { to: 'kim/terminal', message: '안녕' } })
    expect(await run('stop')).toBe('stopped')
    expect(JSON.parse(await run('who')).machines).toMatchObject([{ endpoint: await run('endpoint') }])
    // The same client reads the message that it sent before the stop.
    expect((await client.callTool({ name: 'check_inbox' })).content).toEqual([
      { type: 'text', text: '[kim/terminal@desk] 안녕' },
    ])
  },
  30_000,
)
