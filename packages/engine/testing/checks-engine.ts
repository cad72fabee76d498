import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { EngineEvent } from '@pelmoria/contract'
import type { AgentChildOptions } from '../src/agents'
import type { EngineWorld } from '../src/assembly/engine-world'
import type { CheckDefinition } from '../src/checks'
import { FakeClock } from './fake-clock'
import { openEngine } from './open-engine'
import { ScriptedAgent } from './scripted-agent'
import { tempFolder } from './temp-db'

export const MINUTE = 60_000
export const HOUR = 60 * MINUTE

/** A local time in June 2026, which begins on a Monday. */
export const june = (day: number, hour: number, minute = 0) => new Date(2026, 5, day, hour, minute).getTime()

/** A started engine with the given checks. The test controls its clock and agents. */
export const checksEngine = async (
  now: number,
  checks: CheckDefinition[] = [],
  {
    dataDir = tempFolder(),
    newAgent = () => new ScriptedAgent(),
    ...world
  }: Partial<EngineWorld> & {
    dataDir?: string
    newAgent?(options: AgentChildOptions): ScriptedAgent
  } = {},
) => {
  const clock = new FakeClock(now)
  const agents: ScriptedAgent[] = []
  const events: EngineEvent[] = []
  const started: AgentChildOptions[] = []
  const startChild = (options: AgentChildOptions) => {
    started.push(options)
    const agent = newAgent(options)
    agents.push(agent)
    return agent
  }
  const engine = openEngine(dataDir, { clock, checks, startChild, ownLogin: async () => true, ...world })
  engine.onEvent((event) => events.push(event))
  await engine.start()
  await clock.advance(0)
  const { call } = engine
  return {
    engine,
    call,
    clock,
    agents,
    started,
    events,
    dataDir,
    row: async (id: string) => (await call('checks.list', {})).checks.find((row) => row.id === id),
    /** The texts in the assistant's conversation. */
    said: async () => (await call('zun.history', {})).messages.map(({ text }) => text),
    restart: async (at: number) => {
      await engine.stop()
      return checksEngine(at, checks, { dataDir, newAgent, ...world })
    },
  }
}

/** The declarations of a project: a release, and an upload that its scripts run afterwards. */
export const DECLARATIONS = {
  log: 'jobs.jsonl',
  events: [
    { id: 'release', title: '릴리스' },
    { id: 'upload', title: '올리기' },
  ],
  automations: [
    {
      id: 'store',
      title: '스토어',
      about: '올려요',
      after: 'release',
      event: 'upload',
      rerun: 'bin/up.sh now',
    },
  ],
}

/** Writes the declarations and their script to the folder. */
export const declare = (dir: string, declarations: object = DECLARATIONS): string => {
  for (const folder of ['.pelmoria', 'bin']) mkdirSync(path.join(dir, folder), { recursive: true })
  writeFileSync(path.join(dir, '.pelmoria/automations.json'), JSON.stringify(declarations))
  writeFileSync(path.join(dir, 'bin/up.sh'), '')
  return dir
}
