/*
 * Measures what a vault with 500 secrets costs: the check of a tool call, stalls of the event
 * loop, and the masking of output. The setup stores the secrets, starts a conversation and keeps
 * the options that the engine hands to `startChild`; through them the tasks ask for permission as
 * an agent would. An in-memory client calls the tools of the vault's server, while `maskOutput`
 * uses `runWithSecrets` without the engine. The tasks share one engine, so `stallWithLargeFiles`
 * removes what it has stored.
 */
import { randomBytes } from 'node:crypto'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout as pause } from 'node:timers/promises'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js'
import type { SecretFieldInput } from '@pelmoria/contract'
import type { AgentChildOptions } from '../src/agents'
import { SECRET_RUN } from '../src/approvals'
import { createEngine } from '../src/assembly/create-engine'
import { checkoutOf } from '../src/core'
import type { ToolServer } from '../src/tool-servers'
import { runWithSecrets } from '../src/vault/run/run-with-secrets'
import { NO_AGENT_JOBS } from '../testing/no-agent-jobs'
import { ScriptedAgent } from '../testing/scripted-agent'
import { testSealer } from '../testing/test-sealer'

const SECRETS = 500
const MB = 1_000_000

// A script inside a git repository cannot be allowed permanently.
const root = mkdtempSync(path.join(checkoutOf(tmpdir()) ? '/var/tmp' : tmpdir(), 'pelmoria-bench-'))
process.on('exit', () => rmSync(root, { recursive: true, force: true }))
const dir = path.join(root, 'site')
mkdirSync(dir)

let child: AgentChildOptions | undefined
const engine = createEngine({
  dataDir: path.join(root, 'data'),
  pcId: 'pc',
  deps: {
    zunDir: path.join(root, 'assistant'),
    userConfigDir: path.join(root, 'login'),
    network: { bin: path.join(root, 'none'), home: path.join(root, 'none') },
    agentJobs: NO_AGENT_JOBS,
    vault: { sealer: testSealer() },
    startChild: (options) => {
      child = options
      return new ScriptedAgent()
    },
  },
})
export const close = () => engine.stop()

for (let i = 0; i < SECRETS; i++) {
  // The lengths run from 12 to 91 random bytes, which is 16 to 124 characters in base64, and then
  // repeat.
  const value = randomBytes(12 + (i % 80)).toString('base64')
  const fields = [{ name: 'KEY', type: 'text' as const, value }]
  await engine.call('vault.put', { secret: { name: `key-${i}`, kind: 'token', fields } })
}
const { project } = await engine.call('project.add', { dir })
const { key } = (await engine.call('session.create', { projectId: project.id })).session
await engine.call('session.setCodeSetting', { key, setting: 'off' })
await engine.call('session.send', { key, text: '일해 줘' })
// The agent may start only after `session.send` has resolved, so this waits until `startChild` has
// set `child`.
while (!child) await pause(5)
const agent = child

const tools = new Client({ name: 'bench', version: '1' })
const [here, there] = InMemoryTransport.createLinkedPair()
const makeServer = agent.mcpServers?.['pelmoria-vault'] as () => Promise<ToolServer>
const server = await makeServer()
// Both ends connect at the same time, because the client's `connect` resolves only after the
// server has answered its first request.
await Promise.all([server.instance.connect(there), tools.connect(here)])

/** In microseconds. Includes both checks that the agent program requests for a call. */
const checkOfLargeCall = async () => {
  // 7,500 bytes become 10,000 characters in base64, the 10 KB of the entry's name.
  const input = { file_path: path.join(dir, 'a.txt'), content: randomBytes(7500).toString('base64') }
  const times: number[] = []
  for (let i = 0; i < 101; i++) {
    const begin = performance.now()
    agent.askTool('Write', input)
    await agent.canUseTool('Write', input)
    times.push(performance.now() - begin)
  }
  // Index 50 is the median of 101 times. The factor turns milliseconds into microseconds.
  return (times.sort((a, b) => a - b)[50] ?? Number.NaN) * 1000
}

/** The longest stall from the approval card to the end of a run that the new grant covers. */
const longestStall = async () => {
  writeFileSync(path.join(dir, 'a.mjs'), 'console.log(process.env.KEY)')
  const input = { argv: ['node', 'a.mjs'], env: ['key-0.KEY'] }
  let cards = 0
  engine.onEvent((event) => {
    if (event.type !== 'approval.requested') return
    cards++
    // The decision comes in a later turn of the event loop, as a person's would, and not while the
    // event is still being delivered.
    setImmediate(() =>
      engine.call('approval.decide', { id: event.approval.id, decision: 'approve', remember: true }),
    )
  })
  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  // The first round raises the card, and its approval is remembered. The second round has to pass
  // under that grant, so a second card is an error below.
  for (let i = 0; i < 2; i++) {
    await pause(10) // Real calls arrive one by one from the agent's process.
    await agent.canUseTool(SECRET_RUN, input)
    await pause(10)
    const { content } = await tools.callTool({ name: 'secret_run', arguments: input })
    // The script prints the secret, so this mark in the output shows both that the run received
    // the value and that it was hidden.
    if (!JSON.stringify(content).includes('[비밀:key-0.KEY]')) throw new Error(JSON.stringify(content))
  }
  delay.disable()
  if (cards !== 1) throw new Error(`${cards} cards instead of one`)
  // The histogram counts in nanoseconds; the division gives milliseconds.
  return delay.max / 1e6
}

/**
 * The longest stall while large files are stored, another secret is saved, the search for all values is built, and an
 * agent makes a call.
 */
const stallWithLargeFiles = async () => {
  const file = path.join(dir, 'keys.txt')
  // 770,000 bytes make 1,026,668 characters, and a line break after every 64 brings the file to
  // 1,042,709 bytes, just below 1 MiB (1,048,576).
  writeFileSync(file, randomBytes(770_000).toString('base64').replace(/.{64}/g, '$&\n'))
  const save = async (name: string, field: SecretFieldInput) =>
    (await engine.call('vault.put', { secret: { name, kind: 'token', fields: [field] } })).secret.id
  const stored: string[] = []
  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  await pause(10)
  for (let i = 0; i < 6; i++) {
    stored.push(await save(`large-${i}`, { name: 'KEYS', type: 'file', value: file }))
    // The pauses let the event loop turn between two steps, so that their work does not add up to
    // one stall.
    await pause(10)
  }
  stored.push(await save('small', { name: 'KEY', type: 'text', value: 'a small value' }))
  await pause(10)
  await agent.canUseTool('Read', { file_path: file })
  await pause(10)
  delay.disable()
  // Removed after the monitor has stopped, so this is not measured, and the vault is back to the
  // secrets of the setup.
  for (const id of stored) await engine.call('vault.remove', { id })
  return delay.max / 1e6
}

/** Each 100 KB of output contain the secret once. */
const maskOutput = async (megabytes: number) => {
  // With `-e`, Node offers `crypto` and `stream` as globals. 75,000 bytes make 100,000 characters,
  // so ten blocks are one megabyte.
  const script = `const block = crypto.randomBytes(75_000).toString('base64') + process.env.KEY
    stream.Readable.from(Array(${megabytes * 10}).fill(block)).pipe(process.stdout)`
  const { redacted } = await runWithSecrets({
    program: process.execPath,
    args: ['-e', script],
    cwd: dir,
    fields: [{ name: 'a', field: 'KEY', type: 'text', value: randomBytes(30).toString('base64') }],
    scanFor: [],
    tmpRoot: root,
    timeoutSec: 120,
  })
  // Every block holds the value once, so 50 MB must give exactly 500 hits. A single missed value
  // fails the measurement.
  if (redacted !== megabytes * 10) throw new Error(`${redacted} values were hidden`)
}

const timeToMask = async () => {
  const begin = performance.now()
  await maskOutput(50)
  return performance.now() - begin
}

const memoryGrowth = async () => {
  const before = process.memoryUsage.rss()
  // Starts at the first reading, so the growth cannot come out negative.
  let most = before
  const watch = setInterval(() => {
    most = Math.max(most, process.memoryUsage.rss())
  }, 10)
  // The timer is also cleared when the masking fails; otherwise it would keep the process alive.
  await maskOutput(250).finally(() => clearInterval(watch))
  return (most - before) / MB
}

export default {
  [`the check of a 10 KB call beside ${SECRETS} secrets`]: { aim: 5000, unit: 'µs', run: checkOfLargeCall },
  'the longest stall while a run is granted and used': { aim: 50, run: longestStall },
  'masking 50 MB of output': { aim: 2500, run: timeToMask },
  'more memory while masking another 250 MB': { aim: 25, unit: 'MB', run: memoryGrowth },
  'the longest stall with six files of 1 MiB': { aim: 50, run: stallWithLargeFiles },
}
