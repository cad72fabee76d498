/*
 * Takes a tool's view from the real agent to the chat and uses it there. The scripted model calls
 * `basket` once, and the history then holds a card that names the view's resource. With the card's
 * address and the conversation's key, the test loads the view and calls another tool of the same
 * server.
 */
import { fileURLToPath } from 'node:url'
import { expect, test, vi } from 'vitest'
import { openEngine } from '../../../testing/open-engine'
import { realClaude } from '../../../testing/real-claude'

/**
 * Uses the Node program that runs the test, and an absolute path, so the agent's working folder
 * does not matter.
 */
const shop = {
  type: 'stdio',
  command: process.execPath,
  args: [fileURLToPath(new URL('../../../testing/shop-server.mjs', import.meta.url))],
}

test('the real agent brings the view of a tool server into the chat, and the view calls tools through it', async () => {
  // No result yet means the first request, which calls the tool; with a result the model only
  // speaks.
  const { root, startChild } = await realClaude(({ results }) =>
    results.length === 0 ? { tool: 'mcp__shop__basket', input: {} } : 'There it is.',
  )
  const { call } = openEngine(root, {
    // Placed after the spread, so the shop replaces the servers that the engine chose.
    startChild: (options) => startChild({ ...options, mcpServers: { shop: () => shop } }),
  })

  await call('zun.send', { text: 'what is in my basket' })
  const { key, card } = await vi.waitFor(async () => {
    const { key, messages } = await call('zun.history', {})
    expect(messages.map(({ text }) => text)).toContain('There it is.')
    const card = messages.find(({ meta }) => meta?.kind === 'app')?.meta?.app
    expect(card).toBeDefined()
    return { key, card }
  }, 50_000)
  expect(card).toMatchObject({
    server: 'shop',
    tool: 'basket',
    result: { structuredContent: { basket: [] } },
  })

  const server = 'shop'
  const view = await call('app.resource', { sessionKey: key, server, uri: String(card?.resourceUri) })
  expect(view).toMatchObject({
    html: expect.stringContaining('The basket'),
    csp: { connectDomains: ['https://shop.example'] },
  })
  // The basket was empty on the card, so `['pear']` shows that the call changed the server's
  // state.
  const put = { sessionKey: key, server, tool: 'put', arguments: { fruit: 'pear' } }
  expect(await call('app.call', put)).toMatchObject({
    result: { content: [{ type: 'text' }], structuredContent: { basket: ['pear'] } },
  })
})
