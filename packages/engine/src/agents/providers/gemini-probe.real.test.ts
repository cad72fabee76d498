/*
 * Runs the real Gemini program through the probe against a local model server, first with the
 * server's environment and then twice without a key. This covers what scripted answers cannot:
 * that the program's own replies are still understood.
 */
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { startModelServer } from '@pelmoria/stand-ins/model'
import { expect, onTestFinished, test } from 'vitest'
import { geminiProgram } from '../../../testing/gemini-program'
import { tempFolder } from '../../../testing/temp-db'
import { geminiProbe } from './gemini-probe'

test('the real program tells its version, its models and whether it is signed in', async () => {
  const home = tempFolder()
  const model = await startModelServer({})
  onTestFinished(() => model.close())
  // `signIn` is spread last, so its values win over those of `geminiEnv`. Each call creates its
  // own probe, but all share `home` and the probe folder, so they must be awaited one after
  // another.
  const probe = (signIn: Record<string, string>) =>
    geminiProbe({
      launch: () => ({
        command: process.execPath,
        args: [geminiProgram()],
        env: { ...model.geminiEnv(home), ...signIn },
        kind: 'gemini',
      }),
      apiKey: () => null,
      daemon: async () => null,
      api: model.url,
      dir: path.join(home, 'probe'),
      answerMs: 60_000,
    })(new AbortController().signal)

  expect(await probe({})).toMatchObject({
    state: 'ready',
    version: expect.stringMatching(/^\d+\.\d+\.\d+/),
    models: expect.arrayContaining([{ id: 'gemini-2.5-pro', name: expect.any(String) }]),
  })
  const signedOut = { state: 'login', note: expect.stringContaining('Gemini에 로그인되어 있지 않아요') }
  const noKey = { GEMINI_API_KEY: '', GOOGLE_GEMINI_BASE_URL: '' }
  expect(await probe(noKey)).toMatchObject(signedOut)
  // Settings that remain after an unfinished Google login.
  const settings = path.join(home, 'google.json')
  // The settings now choose a Google login that was never completed. The state must still be
  // "login", with the same general note.
  writeFileSync(settings, JSON.stringify({ security: { auth: { selectedType: 'oauth-personal' } } }))
  expect(await probe({ ...noKey, GEMINI_CLI_SYSTEM_SETTINGS_PATH: settings })).toMatchObject(signedOut)
})
