import { expect, test } from 'vitest'
import { browserFlags } from './browser-process'

test('only on Windows the browser is told to keep the rights that it was started with', () => {
  const options = { program: 'browser', profile: 'profile', headless: false, port: 1, env: {} }
  expect(browserFlags(options, 'win32')).toContain('--do-not-de-elevate')
  expect(browserFlags(options, 'linux')).not.toContain('--do-not-de-elevate')
})
