/*
 * Checks the state and note that the probe derives from a scripted program, its settings, a vault
 * key and the daemon's verdict. `setUp` builds a probe around a temporary home, and its `look`
 * runs one check that `stop` can abort. The table covers one outcome per row, and the last two
 * tests cover the request for API models and the cleanup after an abort.
 */
import { existsSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { GEMINI_READY, GEMINI_SIGNED_OUT, scriptedGemini } from '../../../testing/scripted-gemini'
import { serve } from '../../../testing/serve'
import { stillGrows } from '../../../testing/still-grows'
import { tempFolder } from '../../../testing/temp-db'
import type { LaunchOutcome } from '../launch'
import type { GeminiLaunch } from './gemini-launch'
import { type GeminiProbeDeps, geminiProbe } from './gemini-probe'

/**
 * Fields of the probe's own dependencies replace the defaults in `setUp`; the others shape the
 * scripted program and its home.
 */
interface Setup extends Partial<GeminiProbeDeps> {
  answers?: Record<string, object>
  kind?: GeminiLaunch['kind']
  env?: Record<string, string>
  settings?: object
}

const setUp = ({ answers = {}, kind = 'gemini', env, settings, ...deps }: Setup = {}) => {
  const home = tempFolder()
  const dir = path.join(home, 'probe')
  const launch = { ...scriptedGemini(home, answers, env), kind }
  // `writeFileSync` creates no folders, so `scriptedGemini` must have run before this, as
  // `.gemini` has to exist by now.
  if (settings) writeFileSync(path.join(home, '.gemini', 'settings.json'), JSON.stringify(settings))
  // By default there is no key, the daemon refuses nothing and the API address points at this PC,
  // so a test has to opt in to each of these. `deps` comes last to allow that.
  const probe = geminiProbe({
    launch: () => launch,
    apiKey: () => null,
    daemon: async () => null,
    api: 'http://127.0.0.1:9',
    dir,
    ...deps,
  })
  const stop = new AbortController()
  return { look: () => probe(stop.signal), stop, dir, trace: path.join(home, 'trace') }
}

test.each<[LaunchOutcome<GeminiLaunch>, string]>([
  ['not-installed', '이 PC에 Gemini CLI가 없어요'],
  ['no-node', 'Node.js를 설치한 뒤'],
])('tells what is missing: %s', async (outcome, note) => {
  // `toEqual` is strict here: the probe returns before it starts a program, so the result has no
  // `runtime`, and no `apiKey` since the vault gave none.
  const { look } = setUp({ launch: () => outcome })
  expect(await look()).toEqual({
    id: 'gemini',
    state: 'missing',
    version: null,
    note: expect.stringContaining(note),
  })
})

const agyModel = { id: 'model', type: 'select', options: [{ value: 'm1', name: 'One' }] }
/**
 * Replaces just the answer to `session/new`. The option's value "m1" becomes the model's id and
 * "One" its name.
 */
const agyReady = { ...GEMINI_READY, 'session/new': { result: { configOptions: [agyModel] } } }
const withKey = { GEMINI_API_KEY: 'fake' }
/**
 * A sign-in method other than the key. With a lent key the probe stops at this conflict before it
 * starts the program, which is why that row expects `version` to be null.
 */
const google = { security: { auth: { selectedType: 'oauth-personal' } } }

// Rows are matched with `toMatchObject`, so each names just the fields that matter to it. The
// order of the probe's checks decides the result: a refusal by version comes first, then a missing
// sign-in, then the daemon, then settings that allow tools unasked. An error of `session/new` that
// does not mean "signed out" leaves the sign-in undecided, hence "unknown" without a note.
test.each<[string, Setup, object]>([
  [
    'too old',
    { answers: { initialize: { result: { agentInfo: { version: '0.58.9' } } } } },
    { state: 'old', version: '0.58.9', note: expect.stringContaining('오래됐어요(0.58.9)') },
  ],
  [
    'signed out',
    { answers: GEMINI_SIGNED_OUT },
    { state: 'login', version: '0.72.0', note: expect.stringContaining('Gemini에 로그인되어 있지 않아요') },
  ],
  [
    'signed out while the vault could lend a key',
    { answers: GEMINI_SIGNED_OUT, apiKey: () => ({ state: 'available' }) },
    { state: 'login', apiKey: 'available', note: expect.stringContaining('API 키로 켤 수 있어요') },
  ],
  [
    'given a key that its settings keep it from using',
    { settings: google, apiKey: () => ({ state: 'on', key: 'k', name: 'gemini', grantId: 'g' }) },
    { state: 'login', apiKey: 'on', version: null, note: expect.stringContaining('(oauth-personal)') },
  ],
  [
    'ready',
    { answers: GEMINI_READY },
    {
      state: 'ready',
      runtime: 'gemini',
      note: expect.stringMatching(/^이 AI는 .* · 앱 도구.*골라 주세요$/),
      models: [{ id: 'gemini-2.5-pro', name: 'Pro' }],
    },
  ],
  [
    'ready and paid',
    { answers: GEMINI_READY, env: withKey },
    { note: expect.stringMatching(/ · API 키로 과금돼요$/) },
  ],
  [
    'agy',
    { answers: agyReady, kind: 'agy' },
    {
      state: 'ready',
      runtime: 'agy',
      note: expect.stringMatching(/^Antigravity/),
      models: [{ id: 'm1', name: 'One' }],
    },
  ],
  [
    'signed out of agy',
    { answers: GEMINI_SIGNED_OUT, kind: 'agy' },
    { state: 'login', note: expect.stringContaining('agy acp --login') },
  ],
  [
    'failing for another reason',
    { answers: { ...GEMINI_READY, 'session/new': { error: { code: -32603, message: 'no' } } } },
    { state: 'unknown', version: '0.72.0', note: null },
  ],
  [
    'kept from the team network',
    { answers: GEMINI_READY, daemon: async () => ({ state: 'missing', note: 'rewired' }) },
    { state: 'missing', note: 'rewired' },
  ],
  [
    'allowed by its settings to act unasked',
    { answers: GEMINI_READY, settings: { tools: { allowed: ['run_shell_command'] } } },
    { state: 'missing', note: expect.stringContaining('tools.allowed') },
  ],
])('tells of a program that is %s', async (_, setup, state) => {
  const { look, dir } = setUp(setup)
  expect(await look()).toMatchObject(state)
  // The shared folder must be gone after every outcome, whether or not the program was started.
  expect(existsSync(dir)).toBe(false)
})

test('offers newer models of the API first, which gets the key and nobody else', async () => {
  const keys: unknown[] = []
  const api = await serve((request, response) => {
    // Records key and address of each request, so the exact comparison at the end also proves that
    // there was just one.
    keys.push(request.headers['x-goog-api-key'], request.url)
    const newer = {
      name: 'models/gemini-3-pro',
      thinking: true,
      supportedGenerationMethods: ['generateContent'],
    }
    response.end(JSON.stringify({ models: [newer] }))
  })

  const { look } = setUp({
    answers: GEMINI_READY,
    api,
    apiKey: () => ({ state: 'on', key: 'lent', name: 'n', grantId: 'g' }),
  })
  // Major version 3 is higher than the 2 of the program's own model, so the API's model is added,
  // and placed in front.
  expect((await look()).models?.map(({ id }) => id)).toEqual(['gemini-3-pro', 'gemini-2.5-pro'])
  expect(keys).toEqual(['lent', '/v1beta/models?pageSize=1000'])
})

test('a program that hangs is ended with everything that it left, and the next look waits for that', async () => {
  const { look, stop, dir, trace } = setUp()
  const hanging = look()
  // Queued behind the first look, since both would use the same folder. It shares the abort
  // signal, so it has to reject as well.
  const next = look()
  // The trace shows that the program has really started; aborting earlier would not test the
  // cleanup of a running one.
  await vi.waitFor(() => expect(existsSync(trace)).toBe(true), 15_000)
  await pause(50)
  expect(existsSync(dir)).toBe(true)
  stop.abort()
  await expect(hanging).rejects.toThrow()
  await expect(next).rejects.toThrow()
  expect(existsSync(dir)).toBe(false)
  // A trace that still grew would mean that some process outlived the look.
  expect(await stillGrows(trace)).toBe(false)
})
