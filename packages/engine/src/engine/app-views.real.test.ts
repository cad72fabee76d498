/*
 * Lets the real agent program talk to a scripted model and a small stdio tool server, and follows
 * one tool's view through the engine's `call`. The chat message leads to a tool call, whose card
 * appears in the history with a resource address. That address and the session key then fetch the
 * view's page, and a further tool call goes to the server through the same session.
 */
import { realpathSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ProgramNotes } from '../agents'
import { systemClock } from '../core'
import { claudeProgram } from '../testing/claude-program'
import { startModelServer } from '../testing/model-server'
import { tempFolder } from '../testing/temp-db'
import { ClaudeAgents } from './claude-agents'
import { createEngine } from './create-engine'

const shop = {
  type: 'stdio',
  command: process.execPath,
  args: [fileURLToPath(new URL('../testing/shop-server.mjs', import.meta.url))],
}

test('the real agent brings the view of a tool server into the chat, and the view calls tools through it', async () => {
  const root = realpathSync(tempFolder())
  // A request without tool results gets the basket call; once a result is in it, the model closes
  // the turn with the text that the test waits for.
  const model = await startModelServer(({ results }) =>
    results.length === 0 ? { tool: 'mcp__shop__basket', input: {} } : 'There it is.',
  )
  const claude = new ClaudeAgents(systemClock, new ProgramNotes(path.join(root, 'agents')), claudeProgram())
  const { call, stop } = createEngine({
    dataDir: path.join(root, 'data'),
    pcId: 'pc',
    deps: {
      zunDir: path.join(root, 'assistant'),
      userConfigDir: path.join(root, 'account'),
      // Later spreads win: the model server's variables override those of the engine, and
      // `mcpServers` replaces whatever the engine passed in.
      startChild: (options) =>
        claude.startChild({
          ...options,
          env: { ...options.env, ...model.claudeEnv(root) },
          mcpServers: { shop: () => shop },
        }),
    },
  })
  onTestFinished(async () => {
    await stop()
    await model.close()
  })

  await call('zun.send', { text: 'what is in my basket' })
  // A failed expectation makes `waitFor` ask again, so key and card come out only once the closing
  // text and the card are both there.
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
  // The card showed an empty basket, so exactly one pear afterwards proves that the arguments
  // reached the tool.
  const put = { sessionKey: key, server, tool: 'put', arguments: { fruit: 'pear' } }
  expect(await call('app.call', put)).toMatchObject({
    result: { content: [{ type: 'text' }], structuredContent: { basket: ['pear'] } },
  })
})
