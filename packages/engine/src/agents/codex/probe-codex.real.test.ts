/*
 * Runs the probe against a real Codex program in a fresh home folder, first without and then with
 * a stored key. Both runs share one environment, so the only difference between them is the file
 * written in between.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { codexProgram } from '../../../testing/codex-program'
import { tempFolder } from '../../../testing/temp-db'
import { probeCodex } from './probe-codex'

test('the real Codex program tells whether the person is signed in', async () => {
  const home = tempFolder()
  const codexHome = join(home, '.codex')
  mkdirSync(codexHome)
  // Nothing listens at this address, so no request leaves the machine.
  const proxy = 'http://127.0.0.1:9'
  const env = { HOME: home, CODEX_HOME: codexHome, HTTP_PROXY: proxy, HTTPS_PROXY: proxy }
  const probe = () =>
    probeCodex(
      {
        launch: () => ({ command: codexProgram(), args: [], env }),
        daemon: async () => null,
        stepMs: 60_000,
      },
      new AbortController().signal,
    )

  // The probe waits until its program has closed, so the first one is gone before the key is
  // written.
  expect(await probe()).toMatchObject({ state: 'login', version: '0.177.3' })
  writeFileSync(join(codexHome, 'auth.json'), JSON.stringify({ OPENAI_API_KEY: 'fake' }))
  // The note is left out because it depends on the platform: null on Windows, a text elsewhere.
  expect(await probe()).toMatchObject({ state: 'ready', version: '0.177.3' })
})
