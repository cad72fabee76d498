/*
 * Counts how many failures the engine logs while the network daemon is off, to show that its retry
 * loops do not flood the log. A fake clock lets a whole day pass quickly, and scripted agents take
 * the place of real programs. The engine first gets conversations with a finished turn, then the
 * day passes, and after the stop the rows are counted directly in the database.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { createEngine } from '../src/assembly/create-engine'
import { openDataFolder } from '../src/assembly/data-folder'
import { FakeClock } from '../testing/fake-clock'
import { NO_AGENT_JOBS } from '../testing/no-agent-jobs'
import { ScriptedAgent } from '../testing/scripted-agent'

const CONVERSATIONS = 2
/** One loop for each conversation, and one for the application's own mailbox. */
const LOOPS = CONVERSATIONS + 1
const DAY_MS = 24 * 60 * 60_000

const root = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))
process.on('exit', () => rmSync(root, { recursive: true, force: true }))

/**
 * Counts the failures that the engine logs in a day on which the network program is installed but its daemon is not
 * running.
 */
const failureRowsOfADay = async (): Promise<number> => {
  const folder = mkdtempSync(path.join(root, 'day-'))
  const [dataDir, dir, bin] = ['data', 'site', 'program'].map((name) => path.join(folder, name)) as [
    string,
    string,
    string,
  ]
  mkdirSync(dir)
  // An empty file is enough to make the program look installed.
  writeFileSync(bin, '')
  const clock = new FakeClock()
  const agents: ScriptedAgent[] = []
  const { call, start, stop } = createEngine({
    dataDir,
    pcId: 'pc',
    deps: {
      clock,
      checks: [],
      zunDir: path.join(folder, 'assistant'),
      userConfigDir: path.join(folder, 'login'),
      network: { bin, home: path.join(folder, 'network') },
      agentJobs: NO_AGENT_JOBS,
      // The agents are kept in the order of their start, so that `agents[n]` below belongs to
      // conversation `n`.
      startChild: () => {
        const agent = new ScriptedAgent()
        agents.push(agent)
        return agent
      },
    },
  })
  await start()
  const { project } = await call('project.add', { dir })
  for (let n = 0; n < CONVERSATIONS; n++) {
    const { key } = (await call('session.create', { projectId: project.id })).session
    // With this setting on, another program could start before the agent and shift the positions
    // in `agents`.
    await call('session.setCodeSetting', { key, setting: 'off' })
    await call('session.send', { key, text: '일해 줘' })
    agents[n]?.push({ kind: 'init', providerSessionId: `agent-${n}` })
    agents[n]?.answer('했어요')
    // Timers run on the fake clock, so work that the engine has put off proceeds only when the
    // clock is advanced.
    await clock.advance(1000)
  }
  await clock.advance(DAY_MS)
  // The engine is stopped before its data folder is opened a second time for counting.
  await stop()

  const db = openDataFolder(dataDir)
  const rows = db
    .prepare(`SELECT 1 FROM events WHERE kind IN ('network.refused', 'network.retry', 'remote.retry')`)
    .all().length
  db.close()
  return rows
}

/**
 * With two conversations there are three loops, so the aim is four rows for the whole day, however
 * often the loops try again.
 */
export default {
  'a day with the network daemon off': {
    aim: LOOPS + 1,
    unit: `failure rows for ${LOOPS} loops`,
    run: failureRowsOfADay,
  },
}
