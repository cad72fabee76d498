/*
 * Checks which servers, skills and settings a Claude agent receives, by recording the options of
 * each start. A `ScriptedAgent` takes the messages and answers when a test tells it to. The tests
 * change a project's tools or the installed apps between messages; the newest recorded start shows
 * the effect, and the number of starts shows whether an agent was kept or replaced.
 */
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { openEngine } from '../../../testing/open-engine'
import { undeclaredTools } from '../../../testing/own-tools'
import { ScriptedAgent } from '../../../testing/scripted-agent'
import { tempFolder } from '../../../testing/temp-db'
import { connectTo } from '../../../testing/tool-client'
import type { AgentChildOptions } from '../../agents'
import type { ToolServer } from '../../tool-servers'

test('a Claude agent gets the tools that the person left on for its project, and is told which are off', async () => {
  const dataDir = tempFolder()
  const userClaudeJson = path.join(dataDir, 'claude.json')
  // One server is the person's own and one has the name of ours. Only `mine` may be denied below,
  // since a denial goes by name and would hit our server too.
  writeFileSync(userClaudeJson, JSON.stringify({ mcpServers: { mine: {}, 'pelmoria-projects': {} } }))
  const started: AgentChildOptions[] = []
  const { call } = openEngine(dataDir, {
    userClaudeJson,
    startChild: (options) => {
      started.push(options)
      return new ScriptedAgent()
    },
  })
  const { id } = (await call('project.add', { dir: tempFolder() })).project
  // Creates a new session each time, because the options are fixed when an agent starts.
  const startAgent = async () => {
    const { session } = await call('session.create', { projectId: id })
    await call('session.send', { key: session.key, text: '안녕' })
    const { mcpServers, settings, env, disallowedTools } = started.at(-1) as AgentChildOptions
    const servers = ['pelmoria-ui', 'pelmoria-projects'].filter((name) => mcpServers?.[name])
    return { servers, settings, off: env?.PELMORIA_TOOLS_OFF, disallowedTools }
  }

  // There is no browser here, so turning it off causes no message.
  await call('project.setTools', { id, tools: { ui: false, browser: false } })
  // With `tax` installed, only the skills of the other two apps remain denied below.
  await call('apps.install', { id: 'tax' })
  // The connectors are off although nothing above sets them, and the person's server `mine` is
  // denied with them. After `setConnectors` no settings are passed.
  expect(await startAgent()).toEqual({
    servers: ['pelmoria-projects'],
    settings: { disableClaudeAiConnectors: true, deniedMcpServers: [{ serverName: 'mine' }] },
    off: 'ui,connectors',
    disallowedTools: ['Skill(pelmoria:imagepelmoria)', 'Skill(pelmoria:videopelmoria)'],
  })

  await call('project.setTools', { id, tools: { ui: true } })
  await call('project.setConnectors', { id, claudeAi: true })
  expect(await startAgent()).toMatchObject({
    servers: ['pelmoria-ui', 'pelmoria-projects'],
    settings: undefined,
    off: '',
  })
})

test('the assistant gets the tools and skills of an app that is installed while its agent lives', async () => {
  const started: { servers: string[]; denied?: string[]; agent: ScriptedAgent }[] = []
  const { call } = openEngine(tempFolder(), {
    startChild: ({ mcpServers = {}, disallowedTools: denied }) => {
      const agent = new ScriptedAgent()
      started.push({ servers: Object.keys(mcpServers), denied, agent })
      return agent
    },
  })
  // Completes one whole turn and returns how many agents have been started so far. The same number
  // as before means that the running agent went on. The wait for the idle phase keeps the next
  // step from falling into an unfinished turn.
  const ask = async (text: string) => {
    await call('zun.send', { text })
    await vi.waitFor(() => expect(started.at(-1)?.agent.sent.at(-1)?.text).toContain(text))
    started.at(-1)?.agent.answer('네')
    await vi.waitFor(async () => expect(await call('zun.history', {})).toMatchObject({ phase: 'idle' }))
    return started.length
  }
  expect(await ask('안녕')).toBe(1)
  await call('apps.install', { id: 'image' })
  // Servers are handed over at the start, so the new app's server needs a second agent.
  expect(await ask('사진 한 장')).toBe(2)
  expect(started.map(({ servers }) => servers.includes('pelmoria-image'))).toEqual([false, true])
  await call('apps.install', { id: 'video' })
  expect(await ask('영상도')).toBe(3)
  // One skill is denied for each app that is not installed: 3 at first, 2 after `image`, and 1
  // after `video`, which leaves `tax`.
  expect(started.map(({ denied = [] }) => denied.length)).toEqual([3, 2, 1])
  await call('apps.remove', { id: 'video' })
  // Removing an app does not replace the agent, so the number stays at 3.
  expect(await ask('고마워')).toBe(3)

  // Work that the agent does on its own, as after a background command, continues.
  started.at(-1)?.agent.push({ kind: 'running' })
  await vi.waitFor(async () => expect(await call('zun.history', {})).toMatchObject({ background: 1 }))
  await call('apps.install', { id: 'tax' })
  // The background work holds back the replacement that `tax` calls for. Only the message after
  // this turn brings agent 4.
  expect(await ask('잠깐')).toBe(3)
  expect(await ask('세금')).toBe(4)
})

test('every server has declared its tools, and its instructions are short enough for the Claude program', async () => {
  let servers: Record<string, unknown> = {}
  const { call } = openEngine(tempFolder(), {
    startChild: ({ mcpServers = {} }) => {
      servers = mcpServers
      return new ScriptedAgent()
    },
  })
  for (const id of ['image', 'video', 'tax'] as const) await call('apps.install', { id })
  const { id } = (await call('project.add', { dir: tempFolder() })).project
  const { key } = (await call('session.create', { projectId: id })).session
  await call('session.send', { key, text: '안녕' })
  // Collects names instead of failing at once, so one run reports every server with a fault.
  // Instructions of exactly 4096 characters still pass.
  const faults = Object.entries(servers).map(async ([server, make]) => {
    const agent = await connectTo(await (make as () => Promise<ToolServer>)())
    const isLong = (agent.getInstructions()?.length ?? 0) > 4096
    return [...(await undeclaredTools(server, agent)), ...(isLong ? [server] : [])]
  })
  expect((await Promise.all(faults)).flat()).toEqual([])
  // Without this, a start that passed no servers at all would also give an empty list of faults.
  expect(Object.keys(servers)).toContain('pelmoria-image')
})
