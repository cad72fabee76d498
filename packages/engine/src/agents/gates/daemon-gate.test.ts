import { expect, test } from 'vitest'
import { type DaemonGateOptions, type DaemonLink, daemonGate } from './daemon-gate'

type Answers = Record<string, unknown[]>

const able = { features: ['host-agents', 'prune-stale'] }
const clean = { unreadable: [], entries: [] }
const foreign = (agent: string) => ({
  unreadable: [],
  entries: [
    { agent, file: '/f/own.toml', command: 'own', ours: true },
    { agent, file: '/f/theirs.toml', command: 'theirs', ours: false },
  ],
})

/**
 * A daemon that returns the given answers of each operation in turn. It throws an answer that is an error, and hangs
 * when none is left.
 */
const daemon = (answers: Answers) => {
  const calls: { operation: string; params: object }[] = []
  let open = 0
  const newLink = (): DaemonLink => {
    open++
    return {
      async call(operation, params) {
        calls.push({ operation, params })
        const answer = answers[operation]?.shift()
        if (answer instanceof Error) throw answer
        return answer ?? new Promise(() => {})
      },
      close: () => open--,
    }
  }
  return { newLink, calls, open: () => open }
}

const gate = async (answers: Answers, options: Partial<DaemonGateOptions> = {}) => {
  const { newLink, calls, open } = daemon(answers)
  const env = { GEMINI_CLI_HOME: '/home/kim' }
  const refusal = await daemonGate(newLink, { codexHome: '/c', env, platform: 'linux', ms: 20, ...options })
  expect(open()).toBe(0)
  return { refusal, calls }
}

test('passes where the daemon is not installed', async () => {
  expect(await daemonGate(undefined, { codexHome: '/c' })).toBeNull()
  expect(await daemonGate(() => null, { codexHome: '/c' })).toBeNull()
})

test('asks about both agents and the folder, and passes when every connection is our own', async () => {
  const { refusal, calls } = await gate({ who: [able], wiring: [clean] }, { cwd: '/p' })
  expect(refusal).toBeNull()
  expect(calls.at(-1)).toEqual({
    operation: 'wiring',
    params: { codex_home: '/c', gemini_home: '/home/kim/.gemini', cwd: '/p' },
  })
})

test('starts a daemon that does not answer, once', async () => {
  let starts = 0
  const start = async () => starts++
  const late = { who: [undefined, able], wiring: [clean] }
  expect((await gate(late, { start })).refusal).toBeNull()
  expect(starts).toBe(1)

  const down = { state: 'missing', note: expect.stringContaining('데몬을 시작하지 못해 GPT가') }
  expect((await gate({}, { start })).refusal).toEqual(down)
  expect((await gate({})).refusal).toEqual(down)
  const broken = async () => {
    throw new Error('no daemon')
  }
  expect((await gate({}, { start: broken })).refusal).toEqual(down)
})

test.each<[string, Answers, string, string]>([
  ['an old daemon', { who: [{ features: ['prune-stale'] }] }, 'old', '앱을 다시 시작해 주세요'],
  ['a failing question', { who: [able], wiring: [new Error()] }, 'missing', '연결을 확인하지 못했어요'],
  ['an answer of another shape', { who: [able], wiring: [{}] }, 'missing', 'Codex 설정 파일에서 그 연결을'],
  [
    'a file that nobody can read',
    {
      who: [able],
      wiring: [{ unreadable: ['/home/kim/.gemini/settings.json', '/c/config.toml'], entries: [] }],
    },
    'missing',
    'Codex 설정 파일을 읽지 못해 팀 메시지 연결을 확인할 수 없어요(/c/config.toml)',
  ],
  [
    'a foreign connection that stays after pruning',
    { who: [able], wiring: [foreign('codex'), foreign('codex')], prune_stale: [{}] },
    'missing',
    '(theirs, /f/theirs.toml)',
  ],
  [
    'a foreign connection that cannot be pruned',
    { who: [able], wiring: [foreign('codex')], prune_stale: [new Error()] },
    'missing',
    '(theirs, /f/theirs.toml)',
  ],
  [
    'a foreign connection at a daemon that prunes nothing',
    { who: [{ features: ['host-agents'] }], wiring: [foreign('codex')], prune_stale: [{}] },
    'missing',
    '(theirs, /f/theirs.toml)',
  ],
])('refuses Codex for %s', async (_, answers, state, note) => {
  expect((await gate(answers)).refusal).toEqual({ state, note: expect.stringContaining(note) })
})

test('lets a left-over connection be pruned', async () => {
  const { refusal } = await gate({ who: [able], wiring: [foreign('codex'), clean], prune_stale: [{}] })
  expect(refusal).toBeNull()
})

test('lets Gemini pass whatever concerns only Codex, and no more than that', async () => {
  const codexOnly = { ...foreign('codex'), unreadable: ['/c/config.toml'] }
  expect((await gate({ who: [able], wiring: [codexOnly] }, { agent: 'gemini' })).refusal).toBeNull()

  const both = { entries: [], unreadable: ['/c/config.toml', '/home/kim/.gemini/settings.json'] }
  expect((await gate({ who: [able], wiring: [both] }, { agent: 'gemini' })).refusal?.note).toContain(
    'Gemini의 팀 메시지 연결을 확인할 수 없어요(/home/kim/.gemini/settings.json)',
  )
})
