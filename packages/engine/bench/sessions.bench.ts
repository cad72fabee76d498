/*
 * Measures how long the engine keeps its callers waiting, once with a long list of conversations
 * and once with twenty busy agents. The code at the top level prepares both cases in order: it
 * fills one project with 3,000 conversations, starts an agent in each of twenty conversations of
 * another, and leaves the newest conversation idle. `standstill` looks for gaps in a timer on the
 * engine's own thread, while `timeOfThirtyCalls` lets a worker thread time its requests. Both
 * kinds of measurement share the one engine, and `agents` collects the scripted agents that it
 * starts.
 */
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { Worker } from 'node:worker_threads'
import { createEngine } from '../src/assembly/create-engine'
import { fillProject } from '../testing/fill-project'
import { NO_AGENT_JOBS } from '../testing/no-agent-jobs'
import { ScriptedAgent } from '../testing/scripted-agent'

const AT_WORK = 20
/** Real agents send events less often. */
const EVENT_MS = 50

const root = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))
process.on('exit', () => rmSync(root, { recursive: true, force: true }))
const dir = path.join(root, 'site')
mkdirSync(dir)

const agents: ScriptedAgent[] = []
const engine = createEngine({
  dataDir: path.join(root, 'data'),
  pcId: 'pc',
  deps: {
    zunDir: path.join(root, 'assistant'),
    userConfigDir: path.join(root, 'login'),
    network: { bin: path.join(root, 'none'), home: path.join(root, 'none') },
    agentJobs: NO_AGENT_JOBS,
    startChild: () => {
      const agent = new ScriptedAgent()
      agents.push(agent)
      return agent
    },
  },
})

const { project } = await engine.call('project.add', { dir })
const oldDir = path.join(root, 'old')
mkdirSync(oldDir)
const { project: old } = await engine.call('project.add', { dir: oldDir })
fillProject(path.join(root, 'data', 'engine.db'), old, 3000)
const newConversation = async () =>
  (await engine.call('session.create', { projectId: project.id })).session.key
for (let i = 0; i < AT_WORK; i++) {
  const key = await newConversation()
  await engine.call('session.setCodeSetting', { key, setting: 'off' })
  // The message makes the engine start an agent, which `startChild` adds to `agents`. The
  // conversation `newest` gets no message and so has no agent.
  await engine.call('session.send', { key, text: '일해 줘' })
}
const newest = await newConversation()

let tokens = 0
const pushAgentEvents = () => {
  // The tokens differ between agents and between rounds: 0 to 19 in the first round, 1000 to 1019
  // in the second. No event merely repeats an earlier one.
  for (const [i, agent] of agents.entries()) {
    agent.push(
      { kind: 'running' },
      { kind: 'activity', text: `파일 읽기 ${tokens}`, tool: { name: 'Read', input: {} } },
      { kind: 'context', tokens: tokens + i },
    )
  }
  tokens += 1000
}

/** Calls the engine from another thread, as a page does, so that the wait for the engine's thread counts. */
const page = new Worker(
  `const { once } = require('node:events')
   const { parentPort } = require('node:worker_threads')
   const { setTimeout: pause } = require('node:timers/promises')
   void (async () => {
     for (;;) {
       await once(parentPort, 'message')
       let total = 0
       for (let i = 0; i < 30; i++) {
         await pause(10 * Math.random())
         const begin = performance.now()
         parentPort.postMessage('call')
         await once(parentPort, 'message')
         total += performance.now() - begin
       }
       parentPort.postMessage(total)
     }
   })()`,
  { eval: true },
)

/** The milliseconds until a page has received thirty replies. */
const timeOfThirtyCalls = async (): Promise<number> => {
  page.postMessage('begin')
  for (;;) {
    // The worker posts a string for each call and a number at the end, so the type tells them
    // apart. After an answer, the next `once` is registered without an await in between, so no
    // message is lost.
    const [message] = await once(page, 'message')
    if (typeof message === 'number') return message
    await engine.call('session.history', { key: newest })
    page.postMessage('answer')
  }
}

/** The longest time for which a call blocks the engine; the median of several calls. */
const standstill = async (call: () => Promise<unknown>): Promise<number> => {
  const longest: number[] = []
  for (let i = 0; i < 21; i++) {
    // The timer should fire about every millisecond. If the call blocks the thread for 12 ms, the
    // next measurement finds a gap of about 12 ms.
    let last = performance.now()
    let most = 0
    const measurePause = () => {
      most = Math.max(most, performance.now() - last)
      last = performance.now()
    }
    const watch = setInterval(measurePause, 1)
    await call()
    // The code after the await can run before the timer does, so a block at the very end of the
    // call would be missed without this last measurement.
    measurePause()
    clearInterval(watch)
    longest.push(most)
  }
  // Index 10 is the middle of 21 sorted values.
  return longest.sort((a, b) => a - b)[10] ?? Number.NaN
}

if (agents.length < AT_WORK) throw new Error(`this PC has no room for ${AT_WORK} agents now`)

export default {
  'standstill of the engine for the list of a project with 3,000 conversations': {
    aim: 20,
    run: () => standstill(() => engine.call('session.list', { projectId: old.id, limit: 5 })),
  },
  'the same for all 3,000 at once, as an older PC or phone asks for them': {
    aim: 50,
    run: () => standstill(() => engine.call('session.list', { projectId: old.id })),
  },
  'a call of the newest conversation while 20 others are at work, against none': {
    aim: 2,
    run: async () => {
      // Twenty agents with three events each make 60 events every 50 ms, or about 1,200 a second.
      // The interval is cleared afterwards, so that the comparison runs without them.
      const working = setInterval(pushAgentEvents, EVENT_MS)
      const time = await timeOfThirtyCalls()
      clearInterval(working)
      return time
    },
    against: timeOfThirtyCalls,
  },
}
