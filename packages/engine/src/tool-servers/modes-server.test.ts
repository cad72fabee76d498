/*
 * Calls `session_modes` through a connected client. The setter given here echoes each change as
 * JSON and refuses one with `codeMode`, so the texts show what arrived and `isError` shows the
 * refusal.
 */
import { expect, test } from 'vitest'
import { connectTo } from '../../testing/tool-client'
import { modesMcpFor } from './modes-server'

test('an agent reads the modes, and is told when a change is refused', async () => {
  const client = await connectTo(
    await modesMcpFor(async (change) => ({ ok: !('codeMode' in change), text: JSON.stringify(change) })),
  )
  const ask = (change: Record<string, unknown>) =>
    client.callTool({ name: 'session_modes', arguments: change })
  expect(await ask({})).toEqual({ content: [{ type: 'text', text: '{}' }] })
  expect(await ask({ codeMode: true })).toMatchObject({
    content: [{ text: '{"codeMode":true}' }],
    isError: true,
  })
})
