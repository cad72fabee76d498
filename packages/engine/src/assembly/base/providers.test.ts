/*
 * Checks through whole engines which AIs are reported as usable, when a conversation may switch to
 * one, and how signing in to Gemini ends with and without a key in the environment. `run` opens an
 * engine with one session and records the types of its events. A test overrides the launch
 * functions to decide what the probes find, then compares the states, the messages for the person
 * and what reached the agent.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { EngineEvent, ProviderId } from '@pelmoria/contract'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openEngine } from '../../../testing/open-engine'
import { OutsideTools, testWithTools } from '../../../testing/outside-tools'
import { ScriptedAgent } from '../../../testing/scripted-agent'
import {
  GEMINI_READY,
  GEMINI_SIGNED_OUT,
  scriptedGemini,
  scriptedProcess,
} from '../../../testing/scripted-gemini'
import { teamNetwork } from '../../../testing/team-network'
import { tempFolder } from '../../../testing/temp-db'
import type { EngineWorld } from '../engine-world'

/** An engine with one new conversation, on a PC without Codex. */
const run = async (deps: Partial<EngineWorld>) => {
  vi.stubEnv('GEMINI_API_KEY', '')
  // This also undoes stubs that a test adds after `run`, so the next test does not see them.
  onTestFinished(() => void vi.unstubAllEnvs())
  const events: EngineEvent['type'][] = []
  // `deps` is spread last, so a test can replace the default of an absent Codex.
  const engine = openEngine(tempFolder(), { codexLaunch: () => 'not-installed', ...deps })
  engine.onEvent(({ type }) => events.push(type))
  const { project } = await engine.call('project.add', { dir: tempFolder() })
  const { session } = await engine.call('session.create', { projectId: project.id })
  return { call: engine.call, key: session.key, events }
}

/**
 * The version stands only in the `userAgent` text, after the slash. A null account means that
 * nobody is signed in: 0.177.3 gives 'login' with null and 'ready' with an object.
 */
const codex = (version: string, account: object | null) => ({
  initialize: { result: { userAgent: `pelmoria/${version} (Debian 12.0.0; x86_64)` } },
  'account/read': { result: { account } },
})
/**
 * Answers nothing but `initialize`, because the version 0.58.9 is already enough for the state
 * 'old'.
 */
const oldGemini = { initialize: { result: { agentInfo: { version: '0.58.9' } } } }

// Each row holds a state, then the answers and the expected note for Codex, then the same for
// Gemini. Null answers mean that the program is not installed. In the row 'old' Codex has no
// account either, so the row also shows that an old version is reported before a missing sign-in.
test.each([
  ['missing', null, /^이 PC에 Codex CLI가 없어요/, null, /^이 PC에 Gemini CLI가 없어요/],
  ['old', codex('0.154.0', null), /오래됐어요\(0\.154\.0\)/, oldGemini, /오래됐어요\(0\.58\.9\)/],
  [
    'login',
    codex('0.177.3', null),
    /^이 PC의 Codex에 로그인되어 있지/,
    GEMINI_SIGNED_OUT,
    /^Gemini에 로그인되어 있지/,
  ],
  [
    'ready',
    codex('0.177.3', {}),
    /묻지 않고 읽을 수 있어요$/,
    GEMINI_READY,
    /폴더를 신뢰한다고 골라 주세요$/,
  ],
])('programs that are "%s" are listed as such, with what to do', async (state, gpt, why, gemini, how) => {
  const { call } = await run({
    codexLaunch: () => (gpt ? scriptedProcess(tempFolder(), gpt) : 'not-installed'),
    geminiLaunch: () => (gemini ? scriptedGemini(tempFolder(), gemini) : 'not-installed'),
  })
  // The list must have exactly these three entries in this order, since `toMatchObject` tolerates
  // additional fields but not additional elements.
  expect((await call('providers.status', {})).providers).toMatchObject([
    { id: 'claude', state: 'ready', note: null },
    { id: 'codex', state, note: expect.stringMatching(why) },
    { id: 'gemini', state, note: expect.stringMatching(how) },
  ])
})

testWithTools('a Codex program that does not run is passed over for another one', async () => {
  // This `codex` exists but ends with code 126 on every call, so finding the file is not enough to
  // use it.
  const tools = new OutsideTools({ codex: 'echo "no version is set for codex" >&2; exit 126' })
  const bin = path.join(tools.home, '.local', 'bin')
  mkdirSync(bin, { recursive: true })
  // Answers only `--version`, and needs the mode 0o755 to be executable. Its 0.20.0 leads to 'old'
  // and not to 'missing', which shows that the search went on past the first program.
  writeFileSync(path.join(bin, 'codex'), '#!/bin/sh\n[ "$1" = --version ] && echo 0.20.0', { mode: 0o755 })
  const { call } = openEngine(tempFolder(), { geminiLaunch: () => 'not-installed' })
  expect((await call('providers.status', {})).providers[1]).toMatchObject({ state: 'old', version: '0.20.0' })
})

test('an AI is chosen only where it can be used, and else the person reads why', async () => {
  const { call, key, events } = await run({
    geminiLaunch: () => scriptedGemini(tempFolder(), GEMINI_SIGNED_OUT),
  })
  const { providers } = await call('providers.status', {})
  expect(providers.map(({ id, state }) => [id, state])).toEqual([
    ['claude', 'ready'],
    ['codex', 'missing'],
    ['gemini', 'login'],
  ])
  // The cast lets an id through that the type forbids, so that the engine's own check is tested
  // with 'gpt'.
  const choose = (provider: string) => call('session.setProvider', { key, provider: provider as ProviderId })
  await expect(choose('codex')).rejects.toThrow('이 PC에 Codex CLI가 없어요')
  await expect(choose('gemini')).rejects.toThrow('Gemini에 로그인되어 있지 않아요')
  await expect(choose('gpt')).rejects.toThrow('알 수 없는 AI예요')

  const login = (provider: ProviderId) => call('providers.login', { provider, key: 'a-long-enough-key' })
  expect(await login('claude')).toEqual({ ok: false, message: '이 버전에서는 아직 쓸 수 없어요' })
  expect(await login('codex')).toEqual({ ok: false, message: expect.stringContaining('Codex CLI가 없어요') })
  // Drops what the calls above have emitted, so the comparison below sees only the events of the
  // Gemini sign-in.
  events.length = 0
  const closed = { ok: false, message: expect.stringContaining('비밀 보관함을 쓸 수 없어서') }
  expect(await login('gemini')).toEqual(closed)
  // A sign-in that could not store its key still announces the vault, and does so exactly once.
  expect(events).toEqual(['vault.changed'])
  expect(await call('providers.logout', { provider: 'gemini' })).toEqual(closed)

  // The lower-case name counts as well: the same call that failed above now succeeds, and its
  // message speaks of the environment variable.
  vi.stubEnv('gemini_api_key', 'from the environment')
  expect(await login('gemini')).toEqual({ ok: true, message: expect.stringContaining('환경 변수') })
})

test('a message that is sent while the chosen AI is still being looked at waits for it', async () => {
  const agent = new ScriptedAgent()
  const { call, key } = await run({
    geminiLaunch: () => scriptedGemini(tempFolder(), GEMINI_READY),
    startGemini: () => agent,
  })
  // Not awaited on purpose of the test: the message below is sent while this choice is still being
  // checked. It must then fail with the reason for the refusal instead of reaching an agent.
  const refused = call('session.setProvider', { key, provider: 'codex' })
  await expect(call('session.send', { key, text: '안녕 GPT' })).rejects.toThrow('Codex CLI가 없어요')
  await expect(refused).rejects.toThrow()
  void call('session.setProvider', { key, provider: 'gemini' })
  await call('session.send', { key, text: '안녕' })
  // Exactly one message has arrived, so the one that was sent during the refused choice was not
  // kept and delivered later.
  expect(agent.sent).toMatchObject([{ text: '안녕' }])
})

test('a Gemini conversation takes only models that the program offers', async () => {
  const { call, key } = await run({ geminiLaunch: () => scriptedGemini(tempFolder(), GEMINI_READY) })
  await call('session.setProvider', { key, provider: 'gemini' })
  await expect(call('session.setModel', { key, model: 'gemini-1' })).rejects.toThrow('내놓는 모델이 아니에요')
  const { session } = await call('session.setModel', { key, model: 'gemini-2.5-pro' })
  expect(session.provider).toMatchObject({ id: 'gemini', model: 'gemini-2.5-pro' })
  // Null gives up the chosen model and must be accepted, although it is not in the program's list.
  await call('session.setModel', { key, model: null })
})

test('an agent that is connected to the team network behind our back cannot be chosen', async () => {
  const foreign = { agent: 'gemini', ours: false, file: '/home/kim/settings.json', command: 'other-network' }
  const [{ places }] = await teamNetwork({ wiring: { unreadable: [], entries: [foreign] } })
  // The program itself is ready, so the refusal below can come only from the foreign entry. The
  // message names its command and its file, which tells the person where to look.
  const launch = scriptedGemini(tempFolder(), GEMINI_READY)
  const { call, key } = await run({ geminiLaunch: () => launch, network: places })
  await expect(call('session.setProvider', { key, provider: 'gemini' })).rejects.toThrow(
    '팀 메시지 연결이 있어요(other-network, /home/kim/settings.json)',
  )
})
