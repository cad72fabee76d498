// The engine with a data folder as after a year of use. Other bench files measure the lists of conversations and
// meetings.
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout as pause } from 'node:timers/promises'
import type { AgentChildOptions } from '../src/agents'
import { createEngine } from '../src/assembly/create-engine'
import { openDb } from '../src/core'
import { fillConversations } from '../testing/fill-conversations'
import { NO_AGENT_JOBS } from '../testing/no-agent-jobs'
import { ScriptedAgent } from '../testing/scripted-agent'

/**
 * Together these make 3,000 conversations with 120,000 messages and 18,000 decided cards. Each
 * card holds about 2 KB of input, 36 MB in all.
 */
const PROJECTS = 12
const CONVERSATIONS = 250 // in each project
const MESSAGES = 40
const CARDS = 6

const root = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))
process.on('exit', () => rmSync(root, { recursive: true, force: true }))
const dataDir = path.join(root, 'data')

/**
 * Filled in the order in which agents start. `turnWithManyCalls` relies on its own being the
 * first.
 */
const agents: { agent: ScriptedAgent; options: AgentChildOptions }[] = []
const open = () =>
  createEngine({
    dataDir,
    pcId: 'pc',
    deps: {
      zunDir: path.join(root, 'assistant'),
      userConfigDir: path.join(root, 'login'),
      network: { bin: path.join(root, 'none'), home: path.join(root, 'none') },
      agentJobs: NO_AGENT_JOBS,
      startChild: (options) => {
        const agent = new ScriptedAgent()
        agents.push({ agent, options })
        return agent
      },
    },
  })

/**
 * This first engine creates the database and the projects. It is stopped before rows are written
 * past it, and a second engine then opens the full folder.
 */
const empty = open()
const projects: { id: string; dir: string }[] = []
for (let i = 0; i < PROJECTS; i++) {
  const dir = path.join(root, `project-${i}`)
  mkdirSync(dir)
  projects.push((await empty.call('project.add', { dir })).project)
}
await empty.stop()

/**
 * The keys are grouped by project, which the division by `CONVERSATIONS` below relies on: key 249
 * belongs to project 0, key 250 to project 1.
 */
const keys = projects.flatMap(({ id }) =>
  Array.from({ length: CONVERSATIONS }, (_, i) => `project:${id}-${i}`),
)
const db = openDb(path.join(dataDir, 'engine.db'))
const conversation = db.prepare(
  `INSERT INTO sessions (key, kind, cwd, project_id, title, updated_at) VALUES (?, 'project', ?, ?, '대화', ?)`,
)
const card = db.prepare(
  `INSERT INTO approvals (id, session_key, tool, summary, input, status, created_at, decided_at)
   VALUES (?, ?, 'Bash', '명령 실행', ?, 'approved', 1, 1)`,
)
const input = JSON.stringify({ command: 'x'.repeat(2000) })
// One transaction for all 21,000 rows. Otherwise SQLite would commit each row separately, which
// takes far longer.
db.transaction(() => {
  for (const [i, key] of keys.entries()) {
    const project = projects[Math.floor(i / CONVERSATIONS)]
    // Each conversation is one second older than the one before it, so no two share a time and the
    // order by time is definite.
    conversation.run(key, project?.dir, project?.id, Date.now() - i * 1000)
    for (let n = 0; n < CARDS; n++) card.run(`${key}/${n}`, key, input)
  }
})()
db.close()
fillConversations(dataDir, Object.fromEntries(keys.map((key) => [key, MESSAGES])))

const engine = open()
export const close = () => engine.stop()
// Started while the file loads, so the start is not part of any measurement.
await engine.start()

const longestStall = async (task: () => Promise<unknown>): Promise<number> => {
  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  await pause(20) // the first interval does not count
  await task()
  // A delay is recorded only when the monitor's timer fires again. Without this pause, a stall at
  // the end of the task could be missed.
  await pause(20)
  delay.disable()
  return delay.max / 1e6
}

/**
 * The turn uses the first project and the removal the second, so the removal does not take away
 * the folder or conversation of the turn. The defaults only satisfy the type checker, as there are
 * twelve projects.
 */
const [{ id: projectId, dir } = { id: '', dir: '' }, removed] = projects

const turnWithManyCalls = async () => {
  const { key } = (await engine.call('session.create', { projectId })).session
  await engine.call('session.setCodeSetting', { key, setting: 'off' })
  await engine.call('session.send', { key, text: '일해 줘' })
  // The agent may start only after `session.send` has resolved.
  while (!agents[0]) await pause(5)
  const { agent, options } = agents[0]
  for (let i = 0; i < 100; i++) {
    const call = { file_path: path.join(dir, `${i}.txt`), content: 'x'.repeat(5000) }
    agent.push({ kind: 'activity', text: `파일 쓰기 ${i}`, tool: { name: 'Write', input: call } })
    await options.canUseTool('Write', call)
    // Gives the event loop a turn after each call, so that the hundred calls are not measured as
    // one long stall.
    await pause(1)
  }
  agent.answer('다 했어요')
  // Work that follows the answer still falls within the measured time.
  await pause(100)
}

export default {
  'after a year, the longest stall in a turn with 100 tool calls': {
    aim: 50,
    run: () => longestStall(turnWithManyCalls),
  },
  [`after a year, the longest stall while ${PROJECTS} projects are listed`]: {
    aim: 50,
    run: () => longestStall(() => engine.call('project.list', {})),
  },
  [`after a year, the longest stall while a project with ${CONVERSATIONS} conversations is removed`]: {
    aim: 50,
    run: () => longestStall(() => engine.call('project.remove', { id: removed?.id ?? '' })),
  },
}
