/*
 * Checks which provider state the probe reports for each way a Codex program can answer, fail or
 * stay silent. Most cases run against a scripted program whose answers are given by method name;
 * the last two tests spawn real Node processes in place of Codex. Each case overrides just the
 * answers or dependencies that matter to it, and the defaults describe a current version with no
 * objection from the daemon.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { afterEach, expect, test, vi } from 'vitest'
import { type Answers, ScriptedProgram } from '../../../testing/scripted-program'
import type { Start } from '../../process'
import { CODEX_GATE_COPY } from '../gates'
import type { LaunchOutcome } from '../launch'
import { PROVIDER_COPY } from '../providers/texts'
import { type CodexProbeDeps, probeCodex } from './probe-codex'
import { CODEX_COPY } from './texts'

afterEach(() => {
  vi.useRealTimers()
})

const signedIn: Answers = { 'account/read': () => ({ account: { type: 'chatgpt' } }) }
/**
 * Without an "account" key the sign-in stays undecided, whereas an explicit null below means
 * signed out.
 */
const unsaid: Answers = { 'account/read': () => ({}) }
const signedOut: Answers = { 'account/read': () => ({ account: null }) }
/**
 * Also signed out, so the expected "old" shows that the version is judged before the login.
 */
const oldProgram: Answers = { ...signedOut, initialize: () => ({ userAgent: 'pelmoria/0.154.0 (x)' }) }

const probe = (answers: Answers, deps: Partial<CodexProbeDeps>) => {
  const program = new ScriptedProgram({
    initialize: () => ({ userAgent: 'pelmoria/0.177.3 (x)' }),
    ...answers,
  })
  return probeCodex(
    {
      launch: () => ({ command: 'codex', args: [] }),
      daemon: async () => null,
      start: program.start,
      platform: 'linux',
      ...deps,
    },
    new AbortController().signal,
  )
}

const launched = (outcome: LaunchOutcome) => ({ launch: () => outcome })
const refusal = { state: 'missing', note: 'not here' } as const

// The columns after the answers and dependencies are state, version and note. The refusal row uses
// an undecided login to show that a refusal outranks "unknown". The version stays null where no
// program was started.
test.each<[string, Answers, Partial<CodexProbeDeps>, string, string | null, string | null]>([
  ['no program', {}, launched('not-installed'), 'missing', null, CODEX_COPY.notInstalled],
  ['no runtime', {}, launched('no-node'), 'missing', null, PROVIDER_COPY.noNode],
  ['an old program', oldProgram, {}, 'old', '0.154.0', CODEX_COPY.old('0.154.0', '0.155.0')],
  ['no login', signedOut, {}, 'login', '0.177.3', PROVIDER_COPY.needLogin('Codex')],
  ['a refusal', unsaid, { daemon: async () => refusal }, 'missing', '0.177.3', 'not here'],
  ['a broken gate', signedIn, { daemon: () => Promise.reject() }, 'old', '0.177.3', CODEX_GATE_COPY.restart],
  ['no word about a login', unsaid, {}, 'unknown', '0.177.3', null],
  ['a login', signedIn, {}, 'ready', '0.177.3', CODEX_COPY.reads],
  [
    'a login on Windows',
    { ...signedIn, 'windowsSandbox/readiness': () => ({ status: 'ready' }) },
    { platform: 'win32' },
    'ready',
    '0.177.3',
    null,
  ],
])('with %s', async (_, answers, deps, state, version, note) => {
  expect(await probe(answers, deps)).toEqual({ id: 'codex', state, version, note })
})

/** A program that has no app server. It can only print its version. */
const printing = (version: string) => {
  const script = `process.argv.includes('--version') ? console.log('codex-cli ${version}') : process.exit(2)`
  // The "--" ends Node's own options. Without it Node would take "--version" for itself and print
  // its own version.
  return {
    ...launched({ command: process.execPath, args: ['-e', script, '--'] }),
    start: spawn,
    stepMs: 60_000,
  }
}

test('a program that is too old to be asked is told by the version that it prints', async () => {
  const old = { state: 'old', version: '0.20.0', note: CODEX_COPY.old('0.20.0', '0.155.0') }
  expect(await probe({}, printing('0.20.0'))).toMatchObject(old)
  // 0.177.3 meets the minimum, so its age does not explain the exit and the original failure is
  // passed on. The second launch gives the same command, so no other program is tried.
  await expect(probe({}, printing('0.177.3'))).rejects.toThrow('child exited')
})

test('a program that says nothing is ended', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const silent = { command: process.execPath, args: ['-e', 'setInterval(() => {}, 1000)'] }
  const started: ChildProcess[] = []
  // Keeps the child at hand, so that its end can be checked below.
  const start: Start = (...call) => {
    const child = spawn(...call)
    started.push(child)
    return child
  }
  // The handler is attached before the clock moves, so the rejection is never unhandled.
  const failure = probe({}, { ...launched(silent), start }).catch((error) => error.name)
  // No stepMs is given here, so the probe's default limit of 4000 ms applies to the unanswered
  // first request.
  await vi.advanceTimersByTimeAsync(4000)
  expect(await failure).toBe('TimedOut')
  await vi.waitFor(() => expect(started[0]?.signalCode).toBe('SIGTERM'), 15_000)
})
