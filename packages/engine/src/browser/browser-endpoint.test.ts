/*
 * Drives the browser endpoint over real HTTP in two stages. The first tests send hand-built
 * requests to an endpoint on its own, to check its refusals and its gate. The later ones hand the
 * endpoint to a whole engine with a scripted agent, whose start options reveal the address and
 * token a helper would get. A real MCP client then plays the helper, and the fake tool echoes
 * whatever the permission check lets through.
 */
import { request } from 'node:http'
import { text } from 'node:stream/consumers'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openEngine } from '../../testing/open-engine'
import { ScriptedAgent } from '../../testing/scripted-agent'
import { tempFolder } from '../../testing/temp-db'
import type { AgentChildOptions } from '../agents'
import { toolServer, toolText } from '../tool-servers'
import { startBrowserEndpoint } from './browser-endpoint'

/**
 * The answer names both the conversation and the address, so a test can see whose server was asked
 * and which input reached the tool.
 */
const serverFor = (key: string) =>
  toolServer('pelmoria-browser', '', ({ tool, z }) => [
    tool('browser_navigate', '', { url: z.string() }, async ({ url }) => toolText(`${key} opens ${url}`)),
  ])

const start = async () => {
  const endpoint = await startBrowserEndpoint(serverFor)
  onTestFinished(() => endpoint.close())
  // `method` and `path` are taken out, and whatever else is passed overrides the usual headers.
  // The token is looked up again at each send.
  const send = (body: string, { method = 'POST', path = '/mcp', ...headers }: Record<string, string> = {}) =>
    new Promise<[number | undefined, unknown]>((resolve, reject) => {
      const usual = {
        authorization: `Bearer ${endpoint.tokenFor('a')}`,
        'content-type': 'application/json',
        accept: 'application/json, text/event-stream',
      }
      request(endpoint.url, { method, path, headers: { ...usual, ...headers } }, async (response) =>
        resolve([response.statusCode, JSON.parse(await text(response))]),
      )
        .on('error', reject)
        .end(body)
    })
  return { endpoint, send }
}

const PING = '{"jsonrpc":"2.0","id":1,"method":"ping"}'
const rpcError = (code: number, message: string) => ({ jsonrpc: '2.0', id: null, error: { code, message } })

test('what is no request of a helper is refused', async () => {
  const { endpoint, send } = await start()
  const notFound = [404, { error: 'not found' }]
  expect(await send(PING, { host: `localhost:${new URL(endpoint.url).port}` })).toEqual(notFound)
  expect(await send(PING, { path: '/mcp/' })).toEqual(notFound)
  expect(await send('', { method: 'GET' })).toEqual([405, { error: 'POST only' }])
  // The scheme is matched in its exact case, so a lower-case `bearer` fails even with a valid
  // token.
  for (const authorization of [`bearer ${endpoint.tokenFor('a')}`, 'Bearer ', `Bearer ${'0'.repeat(64)}`]) {
    expect(await send(PING, { authorization })).toEqual([401, { error: 'unknown token' }])
  }
  expect(await send('{')).toEqual([400, rpcError(-32700, 'Parse error')])
  expect(await send('[]')).toEqual([400, rpcError(-32600, 'batches are not accepted')])
  // The padding is spaces, which JSON ignores, so only the length matters. At 1,000,000 bytes the
  // request passes, and its query string is ignored. One byte more cuts the connection, so the
  // client sees an error and no status.
  expect(await send(PING.padEnd(1_000_000), { path: '/mcp?x=1' })).toMatchObject([200, { result: {} }])
  await expect(send(PING.padEnd(1_000_001))).rejects.toThrow()
})

test('no call runs before there is a gate, nor with a token that was renewed while it waited', async () => {
  const { endpoint, send } = await start()
  const params = { name: 'browser_navigate', arguments: { url: 'a.example' } }
  const call = JSON.stringify({ jsonrpc: '2.0', id: 7, method: 'tools/call', params })
  // A refusal by the gate is a tool result with HTTP status 200, so an MCP client reports it as
  // the tool's answer and not as a broken connection.
  expect(await send(call)).toEqual([200, { jsonrpc: '2.0', id: 7, result: toolText('not ready', true) }])
  endpoint.setGate(async (key) => {
    // Renews the token while the decision is pending. The call is then allowed, but the second
    // token check stops it before the tool runs.
    endpoint.rotate(key)
    return { allow: true }
  })
  expect(await send(call)).toEqual([401, { error: 'unknown token' }])
})

const startEngine = async () => {
  const { endpoint } = await start()
  const started: AgentChildOptions[] = []
  const { call } = openEngine(tempFolder(), {
    browser: { mcp: serverFor, origin: () => null, allowedOn: () => {}, external: endpoint },
    // Keeps the options of each agent that the engine starts, since they hold the environment and
    // the tool servers on offer.
    startChild: (options) => {
      started.push(options)
      return new ScriptedAgent()
    },
  })
  const { id } = (await call('project.add', { dir: tempFolder() })).project
  const startAgent = async () => {
    const { key } = (await call('session.create', { projectId: id })).session
    await call('session.send', { key, text: '안녕' })
    // Reads the agent started last, so starts must not overlap within a test.
    const { env = {}, mcpServers } = started.at(-1) as AgentChildOptions
    return { key, env, offered: mcpServers?.['pelmoria-browser'] !== undefined }
  }
  return { endpoint, call, id, startAgent }
}

const connect = async (url = '', token = '') => {
  const client = new Client({ name: 'helper', version: '1' })
  const requestInit = { headers: { authorization: `Bearer ${token}` } }
  onTestFinished(() => client.close())
  await client.connect(new StreamableHTTPClientTransport(new URL(url), { requestInit }))
  return (url: string, timeout?: number) =>
    client.callTool({ name: 'browser_navigate', arguments: { url } }, undefined, { timeout })
}

test("a helper finds the endpoint in its agent's environment, and its calls pass the conversation's check", async () => {
  const { endpoint, call, startAgent } = await startEngine()
  await call('approval.setMode', { mode: 'ask' })
  const { key, env } = await startAgent()
  const open = await connect(env.PELMORIA_BROWSER_MCP_URL, env.PELMORIA_BROWSER_MCP_TOKEN)

  // The helper gives up after 500 ms while the question is still open. That aborts the gate's
  // signal, and the approval must disappear from the conversation.
  await expect(open('a.example', 500)).rejects.toThrow('timed out')
  await vi.waitFor(async () => expect((await call('session.history', { key })).approvals).toEqual([]), 10_000)

  const first = open('a.example')
  const card = await vi.waitUntil(async () => (await call('session.history', { key })).approvals[0], 10_000)
  expect(JSON.stringify(card)).toContain('https://a.example에서 열기할까요?')
  // The edited input replaces the original arguments, so the tool must open the edited address and
  // not the one the helper sent.
  await call('approval.decide', { id: card.id, decision: 'edit', updatedInput: { url: 'a.example/edited' } })
  expect(await first).toEqual(toolText(`${key} opens a.example/edited`))
  // Nobody decides this call: after the approval above, another page of the same site opens
  // without a new question.
  expect(await open('a.example/more')).toEqual(toolText(`${key} opens a.example/more`))
  expect(await open('meet.google.com')).toEqual(
    toolText('Google Meet 페이지는 AI가 조작할 수 없어요 — 회의 참가와 조작은 직접 해 주세요', true),
  )

  // The endpoint issues and accepts a token for any key. It is the gate that finds no such
  // conversation and answers with a tool error.
  const stranger = await connect(endpoint.url, endpoint.tokenFor('project:gone'))
  expect(await stranger('a.example')).toEqual(toolText('대화를 찾을 수 없어요', true))
})

test('with the browser switched off, an agent gets neither its tools nor the endpoint', async () => {
  const { call, id, startAgent } = await startEngine()
  // Shows that the tools are offered by default, so their absence below comes from the setting.
  expect((await startAgent()).offered).toBe(true)
  await call('project.setTools', { id, tools: { browser: false } })
  const { env, offered } = await startAgent()
  expect([offered, Object.keys(env).filter((name) => name.includes('BROWSER'))]).toEqual([false, []])
})

test("the assistant's token is renewed when it starts over", async () => {
  const { endpoint, call } = await startEngine()
  const { key } = await call('zun.history', {})
  const old = endpoint.tokenFor(key)
  expect(await call('zun.new', {})).toEqual({ ok: true })
  // Connecting already sends a request, so the old token fails here, before a tool is called. The
  // conversation keeps its key and only the token changes.
  await expect(connect(endpoint.url, old)).rejects.toThrow('unknown token')
  await connect(endpoint.url, endpoint.tokenFor(key))
})
