import { writeFileSync } from 'node:fs'
import path from 'node:path'
import type { EngineWorld } from '@pelmoria/engine'
import { FakeClock } from '@pelmoria/engine/testing/fake-clock'
import { ROOMY } from '@pelmoria/engine/testing/manager-fixture'
import { ScriptedAgent } from '@pelmoria/engine/testing/scripted-agent'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { connectTo } from '@pelmoria/engine/testing/tool-client'
import type { CloudSettings } from '@pelmoria/stand-ins/cloud'
import Database from 'better-sqlite3'
import { vi } from 'vitest'
import { roomPc } from './room-pc'
import { testCloud } from './test-cloud'

export const ASKER = 'mina@example.com'
export const MATE = 'jun@example.com'

type ChildOptions = Parameters<NonNullable<EngineWorld['startChild']>>[0]
type ToolServer = Parameters<typeof connectTo>[0]

export const until = <Result>(check: () => Result | Promise<Result>) =>
  vi.waitUntil(check, { timeout: 15_000, interval: 10 })

/** A cloud with two rooms. The person who asks the AI shares `room` with a teammate, and is alone in `other`. */
export const roomTeam = async (settings: Partial<CloudSettings> = {}) => {
  const cloud = await testCloud({ liveRooms: true, ...settings })
  const room = cloud.rooms.create('빵집', ASKER, MATE)
  const other = cloud.rooms.create('다른 방', ASKER)
  const say = (email: string, body: string, to = room) =>
    cloud.rooms.call(email, 'room_send', { room: to, body })
  const messages = (kind?: string) => cloud.rooms.messages(room).filter((one) => !kind || one.kind === kind)
  return { cloud, room, other, say, messages }
}

/** The running PC of the person who asks the AI. Its agents are simulated, and the test sets its clock. */
export const askerPc = async (
  { cloud, other, say }: Pick<Awaited<ReturnType<typeof roomTeam>>, 'cloud' | 'other' | 'say'>,
  { dataDir = tempFolder(), gh = {} }: { dataDir?: string; gh?: Partial<EngineWorld['gh']> } = {},
) => {
  const clock = new FakeClock(Date.now())
  const children: { agent: ScriptedAgent; options: ChildOptions }[] = []
  const startChild = (options: ChildOptions) => {
    const agent = new ScriptedAgent()
    children.push({ agent, options })
    return agent
  }
  const noGithub = { token: async () => null, remote: async () => null }
  const world = { clock, startChild, memory: () => ROOMY, gh: { ...noGithub, ...gh } as EngineWorld['gh'] }
  const pc = await roomPc(cloud, ASKER, { dataDir, world })
  await until(() => pc.host.pc().pcId)
  // A message in the first moments of a connection is noticed only at the next poll. So send messages until one is
  // noticed.
  let heard = false
  pc.host.rooms.onChange(({ roomId }) => {
    heard ||= roomId === other
  })
  await vi.waitUntil(() => heard || !say(ASKER, '들려요?', other), { timeout: 15_000, interval: 100 })
  await pc.engine.start()

  /** Waits for the agent whose latest message contains the text. */
  const agentAsked = async (text: string) => {
    const { agent, options } = await until(() =>
      children.find(({ agent }) => agent.sent.at(-1)?.text.includes(text)),
    )
    const tools = async (server: string) => {
      const make = options.mcpServers?.[server] as () => Promise<ToolServer>
      return connectTo(await make())
    }
    const use = async (server: string, name: string, input: Record<string, unknown> = {}) => {
      const { content, isError } = await (await tools(server)).callTool({ name, arguments: input })
      return `${isError ? 'refused: ' : ''}${(content as { text: string }[])[0]?.text}`
    }
    const write = (name: string, content: string): string => {
      writeFileSync(path.join(options.cwd, name), content)
      return path.join(options.cwd, name)
    }
    return { agent, options, prompt: agent.sent.at(-1)?.text ?? '', tools, use, write }
  }

  /** Advances the clock by half a minute at a time until the check succeeds. */
  const advanceClockUntil = <Result>(check: () => Result) =>
    until(async () => {
      if (!check()) await clock.advance(30_000)
      return check()
    })

  /** Whether the event log has a row of this kind. */
  const logged = (kind: string): boolean => {
    const db = new Database(path.join(dataDir, 'engine.db'), { readonly: true })
    const row = db.prepare('SELECT 1 FROM events WHERE kind = ?').get(kind)
    db.close()
    return row !== undefined
  }

  const quit = async () => {
    await pc.engine.stop()
    await pc.host.stop()
  }
  return { ...pc, clock, children, agentAsked, advanceClockUntil, logged, quit }
}
