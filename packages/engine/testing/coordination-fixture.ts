/*
 * Starts an engine on a folder, with a fake clock and scripted agents instead of real ones, and
 * gives a test the helpers to act out work that one conversation hands to others. Every agent that
 * the default `startChild` creates goes into one shared list, where the helpers find a
 * conversation's agent by the messages it was sent. A test therefore adds a project and calls
 * `converse` first; only then can it use the coordinator's tools, start threads or end a turn with
 * `answer`.
 */
import { mkdirSync } from 'node:fs'
import path from 'node:path'
import { setImmediate as settle } from 'node:timers/promises'
import { onTestFinished } from 'vitest'
import type { AgentChildOptions } from '../src/agents'
import type { EngineWorld } from '../src/assembly/engine-world'
import { openDb } from '../src/core'
import type { GhApi } from '../src/setup'
import type { ToolServer } from '../src/tool-servers'
import { FakeClock } from './fake-clock'
import { openEngine } from './open-engine'
import { ScriptedAgent } from './scripted-agent'
import { tempFolder } from './temp-db'
import { connectTo } from './tool-client'

export const MINUTE = 60_000
export const HOUR = 60 * MINUTE
/** A local time in January 2026, whose 5th is a Monday. */
export const january = (day: number, hour: number, minute = 0): number =>
  new Date(2026, 0, day, hour, minute).getTime()

/**
 * A test may replace single `gh` methods, and the others keep their defaults.
 */
type Options = Partial<Omit<EngineWorld, 'clock' | 'gh'>> & {
  dataDir?: string
  clock?: FakeClock
  gh?: Partial<GhApi>
}

/** A started engine whose agents the test controls. Conversations are identified by their keys. */
export const openCoordination = async ({
  dataDir = tempFolder(),
  clock = new FakeClock(january(5, 9)),
  gh,
  ...deps
}: Options = {}) => {
  const children: { agent: ScriptedAgent; options: AgentChildOptions }[] = []
  // `deps` is spread last, so a test's own values replace these defaults. If it passes its own
  // `startChild`, `children` stays empty and `childOf` throws.
  const engine = openEngine(dataDir, {
    clock,
    codeJudge: null,
    restoreDisplay: async () => 'skipped',
    gh: { remote: async () => null, pmSignals: async () => null, stop: () => {}, ...gh } as GhApi,
    startChild(options) {
      const agent = new ScriptedAgent()
      children.push({ agent, options })
      return agent
    },
    ...deps,
  })
  await engine.start()
  const { call } = engine
  const db = openDb(path.join(dataDir, 'engine.db'))
  onTestFinished(() => void db.close())

  const history = (key: string) => call('session.history', { key })
  /** The conversation's most recent agent process. */
  const childOf = async (key: string) => {
    const ids = (await history(key)).messages.map(({ id }) => id)
    // A message has the same id in the history and in `sent`, which ties a process to its
    // conversation. `findLast` picks the newest one if there were several. A process that hasn't
    // been sent any of these messages isn't found.
    const child = children.findLast(({ agent }) => agent.sent.some(({ id }) => ids.includes(id)))
    if (!child) throw new Error(`${key} has no agent`)
    return child
  }
  const toolsOf = async (key: string) => {
    const server = (await childOf(key)).options.mcpServers?.['pelmoria-coordinator']
    return connectTo(await (server as () => Promise<ToolServer>)())
  }
  const tool = async (key: string, name: string, input = {}) => {
    const { content, isError } = await (await toolsOf(key)).callTool({ name, arguments: input })
    const texts = (content as { text: string }[]).map(({ text }) => text)
    // Without a text that starts with `{`, `json` is an empty object, so its fields read as
    // undefined. A refusal is returned, not thrown, so that tests can check its wording.
    const json = JSON.parse(texts.find((text) => text.startsWith('{')) ?? '{}')
    return { texts, json, refusal: isError ? texts[0] : undefined }
  }

  return {
    ...engine,
    dataDir,
    clock,
    db,
    childOf,
    toolsOf,
    tool,
    async addProject(name: string): Promise<string> {
      const dir = path.join(dataDir, 'projects', name)
      mkdirSync(dir, { recursive: true })
      return (await call('project.add', { dir })).project.id
    },
    /** Creates a conversation and sends a message, which its agent is now working on. */
    async converse(projectId: string, tags: string[] = []): Promise<string> {
      const { key } = (await call('session.create', { projectId })).session
      await call('session.send', { key, text: '일을 나눠 줘', projects: tags })
      return key
    },
    // Calls the tool as the agent of `key`, so that conversation must already have an agent. Here
    // a refusal throws, because there would be no thread to return.
    async startThread(key: string, title: string, project?: string): Promise<{ id: string; key: string }> {
      const { json, refusal } = await tool(key, 'thread_start', { title, task: `${title} 해 줘`, project })
      if (refusal) throw new Error(refusal)
      return { id: json.thread, key: json.session_key }
    },
    /** Ends the running turn with this answer. */
    async answer(key: string, text = '했어요'): Promise<void> {
      const { agent } = await childOf(key)
      // The turn is marked as running and its latest message as picked up before the answer comes.
      // `childOf` matched the agent by a sent message, so `sent` isn't empty here.
      agent.push({ kind: 'running' }, { kind: 'picked-up', id: agent.sent.at(-1)?.id ?? '' })
      agent.answer(text)
      // Gives promise callbacks that are already queued a chance to run before the test looks at
      // the result.
      await settle()
    },
    texts: async (key: string) => (await history(key)).messages.map(({ text }) => text),
    /** The details of all event log entries of this kind. */
    logged: (kind: string) =>
      db
        .prepare<[string], string>('SELECT detail FROM events WHERE kind = ? ORDER BY rowid')
        .pluck()
        .all(kind)
        .map((detail) => JSON.parse(detail)),
  }
}

export type Coordination = Awaited<ReturnType<typeof openCoordination>>
