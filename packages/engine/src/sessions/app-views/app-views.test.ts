/*
 * Tests how results of tools become cards and how a view reads its page and calls tools through
 * the live agent. `openShop` gives the fake agent a tool server whose four tools differ in address
 * and visibility, and counts how often the list is requested. The later tests replace the consent
 * check to refuse, edit or delay a call.
 */
import { expect, test } from 'vitest'
import { openSession, takeUp } from '../../../testing/session-fixture'
import type { AgentHandle } from '../../agents'
import type { ToolCheck } from '../session-deps'
import { callAppTool, readAppResource } from './app-views'
import { APPS_HOST_COPY } from './texts'

const VIEW = 'ui://shop/basket'
const tools = [
  { name: 'basket', meta: { 'ui/resourceUri': VIEW } },
  { name: 'web', meta: { ui: { resourceUri: 'https://shop.example' } } },
  { name: 'put', meta: { ui: { resourceUri: VIEW, visibility: ['app'] } } },
  { name: 'pay', meta: { ui: { visibility: ['model'] } } },
]

/** A conversation whose agent has a shop's tool server. */
const openShop = async (decideFor?: ToolCheck['decideFor']) => {
  const opened = openSession()
  const asked: string[] = []
  const { session, agent, settle } = opened
  session.send('장 보자')
  takeUp(agent())
  // The agent exists only after a message was sent, so its tool methods are added here.
  Object.assign(agent(), {
    mcpTools: async () => {
      asked.push('tools')
      return [{ server: 'my shop', status: 'connected', tools }]
    },
    readResource: async () => ({ contents: [{ uri: VIEW, text: 'page' }] }),
    callTool: async (tool, input) => ({ content: JSON.stringify([tool, input]) }),
  } satisfies Partial<AgentHandle>)
  if (decideFor) session.check = { ...session.check, decideFor }
  await settle()
  return { ...opened, asked }
}

test('the result of a tool with a view becomes a card, unless the tool is only for views', async () => {
  const { session, agent, settle } = await openShop()
  const result = (tool: string, text: string) =>
    agent().push({
      kind: 'mcp-result',
      id: tool,
      tool: `mcp__my_shop__${tool}`,
      input: { a: 1 },
      result: { content: [{ type: 'text', text }] },
      isError: false,
    })
  for (const { name } of tools) result(name, 'pear')
  // The text alone has 200,000 characters, and the JSON around it pushes the result over the
  // limit, so the card is kept with empty content.
  result('basket', 'x'.repeat(200_000))
  await settle()
  const cards = session
    .history()
    .flatMap(({ text, meta }) => (meta?.kind === 'app' ? [[text, meta.app]] : []))
  const card = { server: 'my shop', tool: 'basket', resourceUri: VIEW, input: { a: 1 } }
  const title = 'my shop · basket'
  expect(cards).toEqual([
    [title, { ...card, title, result: { content: [{ type: 'text', text: 'pear' }] } }],
    [title, { ...card, title, result: { content: [] } }],
  ])
})

test('a view calls its own tools as the person allows it, and asks the agent for them once a minute', async () => {
  const edited = { fruit: 'apple' }
  const { session, agent, asked } = await openShop(async (tool, input) => {
    // Arguments that are not a record reach the check as `{}`, which is how the list `['pear']`
    // further down comes to be refused.
    if (JSON.stringify(input) === '{}') return { allow: false, message: `no ${tool}` }
    return { allow: true, input: edited }
  })
  expect(await readAppResource(session, 'my shop', VIEW)).toMatchObject({ html: 'page' })
  // The child receives the edited 'apple' instead of 'pear', and its string answer comes back as a
  // text block.
  expect(await callAppTool(session, 'my shop', 'put', { fruit: 'pear' })).toEqual({
    content: [{ type: 'text', text: JSON.stringify(['mcp__my_shop__put', edited]) }],
  })
  // Reading the page and calling the tool shared one cached list.
  expect(asked).toHaveLength(1)

  await expect(callAppTool(session, 'my shop', 'put', ['pear'])).rejects.toThrow('no mcp__my_shop__put')
  await expect(callAppTool(session, 'my shop', 'pay', {})).rejects.toThrow(APPS_HOST_COPY.notForView)
  // 'my_shop' and 'my shop' lead to the same full tool name, so the server's own name has to be
  // compared too.
  await expect(callAppTool(session, 'my_shop', 'put', {})).rejects.toThrow(APPS_HOST_COPY.notForView)
  await expect(readAppResource(session, 'other', VIEW)).rejects.toThrow(APPS_HOST_COPY.noView)
  await expect(readAppResource(session, 'my shop', 'https://shop.example')).rejects.toThrow(
    APPS_HOST_COPY.notUi,
  )

  agent().end()
  // The session must have noticed the exit before the next call finds it resting.
  await agent().exited
  await expect(callAppTool(session, 'my shop', 'put', {})).rejects.toThrow(APPS_HOST_COPY.resting)
})

test('an allowed call does not reach an agent that started while the person decided', async () => {
  // Ends the agent and starts another before allowing the call, so the child that served the view
  // is no longer the session's child.
  const { session, agent, settle } = await openShop(async () => {
    agent().end()
    await settle()
    session.send('다시')
    return { allow: true }
  })
  await expect(callAppTool(session, 'my shop', 'put', {})).rejects.toThrow(APPS_HOST_COPY.resting)
})
