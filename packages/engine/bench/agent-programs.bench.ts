/*
 * Measures how much time the engine adds between a message and the first event of a Claude, Codex
 * or Gemini turn, and whether repeated starts leave heap or processes behind. Loading the module
 * does the preparation: it starts a model server, puts its settings in the environment, starts an
 * engine in a temporary folder and fills a list of conversations for each provider. A measurement
 * through the engine takes one conversation off its list, sends a message, waits for the turn to
 * start and removes the conversation. The counterparts in `alone` start the same programs in the
 * same project folder and speak to them directly.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import type { EngineEvent, ProviderId } from '@pelmoria/contract'
import { claudeProgram } from '@pelmoria/stand-ins/claude-program'
import { startModelServer } from '@pelmoria/stand-ins/model'
import { startProgram } from '../src/agents/rpc'
import { createEngine } from '../src/assembly/create-engine'
import { codexProgram } from '../testing/codex-program'
import { geminiProgram } from '../testing/gemini-program'
import { countLivingPrograms } from '../testing/living-programs'

// Runs the real agent programs with a model that answers at once.

const root = realpathSync(mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-')))
process.on('exit', () => rmSync(root, { recursive: true, force: true }))
const dir = path.join(root, 'site')
mkdirSync(dir)

const model = await startModelServer(() => 'Hello.')
// The programs must find the model server through these variables, so they are set before the
// engine or a program starts. `here` passes the same environment on.
Object.assign(process.env, model.codexEnv(root), model.geminiEnv(root), model.claudeEnv(root))

const codex = { command: codexProgram(), args: [] }
const gemini = { command: process.execPath, args: [geminiProgram()], kind: 'gemini' as const }
const engine = createEngine({
  dataDir: path.join(root, 'data'),
  pcId: 'pc',
  deps: {
    checks: [],
    zunDir: path.join(root, 'assistant'),
    userConfigDir: path.join(root, 'account'),
    network: { bin: path.join(root, 'none'), home: path.join(root, 'none') },
    claudePath: claudeProgram(),
    codexLaunch: () => codex,
    geminiApi: model.url,
    geminiLaunch: () => gemini,
  },
})
await engine.start()
const { project } = await engine.call('project.add', { dir })

const listeners = new Set<(event: EngineEvent) => void>()
engine.onEvent((event) => {
  for (const listener of listeners) listener(event)
})
/**
 * Resolves once, at the first event of this type for this conversation, and then takes its
 * listener out of the set. It sees only events that come after the call, so call it before the
 * action that causes the event.
 */
const nextEvent = (type: EngineEvent['type'], key: string) =>
  new Promise<typeof type>((resolve) => {
    const listener = (event: EngineEvent) => {
      if (event.type !== type || !('sessionKey' in event) || event.sessionKey !== key) return
      listeners.delete(listener)
      resolve(type)
    }
    listeners.add(listener)
  })

const newConversations = async (provider: ProviderId): Promise<string[]> => {
  const keys: string[] = []
  // A conversation serves one measurement, so the lists must outlast the runs. The heap
  // measurement starts 20 and then 100 agents, which takes 41 conversations of Claude, 40 of Codex
  // and 39 of gemini. About 20 of each 60 remain for the comparisons.
  for (let i = 0; i < 60; i++) {
    const { key } = (await engine.call('session.create', { projectId: project.id })).session
    await engine.call('session.setProvider', { key, provider })
    // Otherwise the engine first starts another program, which judges what the message is about.
    if (provider === 'claude') await engine.call('session.setCodeSetting', { key, setting: 'off' })
    keys.push(key)
  }
  return keys
}

/** Created before the measurement, since choosing a provider makes the engine check its program. */
const conversations: Record<ProviderId, string[]> = {
  claude: await newConversations('claude'),
  codex: await newConversations('codex'),
  gemini: await newConversations('gemini'),
}

/** The time from the first message of a new conversation to the turn's first event. */
const throughEngine = async (provider: ProviderId): Promise<number> => {
  // Taking the key off the list keeps a later run from reusing a conversation that already has a
  // turn.
  const key = conversations[provider].pop() ?? ''
  // Both waits are set up before the message is sent, since an event that came during the call
  // would otherwise be missed.
  const begun = nextEvent('turn.started', key)
  const ended = nextEvent('turn.ended', key)
  const start = performance.now()
  await engine.call('session.send', { key, text: 'hello' })
  // A turn that ends before it started has failed. The last message of the history then goes into
  // the error, since it is the best hint at the cause.
  if ((await Promise.race([begun, ended])) === 'turn.ended') {
    const { messages } = await engine.call('session.history', { key })
    throw new Error(`${provider} did not start: ${messages.at(-1)?.text}`)
  }
  // The time is taken before the removal, so stopping the agent does not count.
  const time = performance.now() - start
  await engine.call('session.remove', { key })
  return time
}

const here = { cwd: dir, env: process.env }

/** The same time for the programs without the engine, each with the minimum that it needs to start. */
const alone = {
  async claude(): Promise<number> {
    const start = performance.now()
    const args = ['--print', '--verbose', '--input-format', 'stream-json', '--output-format', 'stream-json']
    const program = spawn(claudeProgram(), args, here)
    const message = { type: 'user', message: { role: 'user', content: 'hello' } }
    program.stdin.write(`${JSON.stringify(message)}\n`)
    // The first output of any kind ends the measurement; its content is not read.
    await once(program.stdout, 'data')
    const time = performance.now() - start
    program.kill('SIGKILL')
    // Waits until the process is gone, so that it does not take processor time from the next
    // measurement.
    await once(program, 'exit')
    return time
  },

  async codex(): Promise<number> {
    const start = performance.now()
    const program = startProgram({ ...codex, args: ['app-server'] }, here)
    // The handler is registered before the first request, so that the notification cannot arrive
    // unnoticed. The requests below depend on their order: the handshake comes first, and the turn
    // needs the id of the thread.
    const begun = new Promise<void>((resolve) => {
      program.onNotification((method) => method === 'turn/started' && resolve())
    })
    await program.request('initialize', { clientInfo: { name: 'bench', version: '1' } })
    program.notify('initialized')
    const { thread } = (await program.request('thread/start', { cwd: dir })) as { thread: { id: string } }
    await program.request('turn/start', { threadId: thread.id, input: [{ type: 'text', text: 'hello' }] })
    await begun
    const time = performance.now() - start
    program.end()
    await program.closed
    return time
  },

  async gemini(): Promise<number> {
    const start = performance.now()
    const program = startProgram({ ...gemini, args: [...gemini.args, '--acp'] }, here)
    await program.request('initialize', { protocolVersion: 1, clientCapabilities: {} })
    // No prompt follows. The time ends when the program has answered with a session, so it covers
    // the start and the handshake alone.
    await program.request('session/new', { cwd: dir, mcpServers: [] })
    const time = performance.now() - start
    program.end()
    await program.closed
    return time
  },
}

const comparison = (provider: ProviderId) => ({
  aim: 1.1,
  run: () => throughEngine(provider),
  against: alone[provider],
})

// The flag is set while Node is already running, so the global object of this module has no `gc`.
// A context created afterwards does have it, and the function is taken from there.
setFlagsFromString('--expose-gc')
const collectGarbage: () => void = runInNewContext('gc')
const heap = (): number => {
  // Without a collection first, the number would include garbage and vary with the moment of the
  // call.
  collectGarbage()
  return process.memoryUsage().heapUsed / 1024 / 1024
}

/** Starts and stops `count` agents, a few at a time, alternating between the three programs. */
const startAndStop = async (count: number): Promise<void> => {
  const programs: ProviderId[] = ['claude', 'codex', 'gemini']
  for (let i = 0; i < count; i += 4) {
    // Four agents run at once, and the next four wait for them. With `i` = 0 these are claude,
    // codex, gemini, claude; with `i` = 4 they are codex, gemini, claude, codex. A count that is
    // no multiple of four is rounded up.
    await Promise.all([0, 1, 2, 3].map((k) => throughEngine(programs[(i + k) % 3] ?? 'claude')))
  }
}

export default {
  'from a message to the first event of Claude, against the program alone': comparison('claude'),
  'from a message to the first event of Codex, against the program alone': comparison('codex'),
  'from a message to the first event of gemini, against the program alone': comparison('gemini'),
  'growth of the heap over 100 starts and stops': {
    aim: 2,
    unit: 'MB',
    limitMs: 15 * 60_000,
    run: async () => {
      // These first starts load code and fill caches that stay in memory. They come before the
      // first reading so that only growth from the next 100 counts.
      await startAndStop(20)
      const before = heap()
      await startAndStop(100)
      return heap() - before
    },
  },
  'programs left by them': { aim: 1, unit: 'programs', run: () => countLivingPrograms(root) },
}
