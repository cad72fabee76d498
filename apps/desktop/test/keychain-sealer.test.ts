// The sealer with the real Linux secret service. The package keeps using the first session bus that it finds, so this
// is one test.
import { testWith } from '@pelmoria/engine/testing/test-with'
import { expect, onTestFinished, vi } from 'vitest'
import { keychainSealer } from '../src/main/platform/os/keychain-sealer'
import { KEYCHAIN_NEEDS, sessionBus } from './support/secret-service'

const test = testWith(...KEYCHAIN_NEEDS)

const reached = async (service = 'pelmoria') => {
  const sealer = keychainSealer(service)
  await sealer.ready()
  return sealer
}

test('a secret is sealed only with a keychain, and survives a time in which that is locked', async () => {
  const bus = await sessionBus()
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', bus.env.DBUS_SESSION_BUS_ADDRESS)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => void vi.unstubAllEnvs().restoreAllMocks())

  const sealer = await reached()
  expect(sealer.available()).toBe(false)
  expect(() => sealer.seal('비밀')).toThrow()

  const keychain = await bus.startKeychain()
  await sealer.ready()
  const sealed = sealer.seal('비밀')
  expect(sealer.available()).toBe(true)
  expect(sealed.includes('비밀')).toBe(false)
  const stranger = await reached('another-application')
  expect(() => stranger.open(sealed)).toThrow()

  keychain.lock()
  expect((await reached()).available()).toBe(false)

  await keychain.stop()
  await bus.startKeychain()
  expect((await reached()).open(sealed)).toBe('비밀')
})
