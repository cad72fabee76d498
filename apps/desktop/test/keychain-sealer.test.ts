// The sealer with the real Linux secret service. It is a single test, since the keychain package uses the first session
// bus that it finds until the process ends.
import { testWith } from '@pelmoria/engine/testing/test-with'
import { expect, onTestFinished, vi } from 'vitest'
import { keychainSealer } from '../src/main/platform/os/keychain-sealer'
import { KEYCHAIN_NEEDS, sessionBus } from './support/secret-service'

const test = testWith(...KEYCHAIN_NEEDS)

const openSealer = async (service = 'pelmoria') => {
  const sealer = keychainSealer(service)
  await sealer.ready()
  return sealer
}

test('a secret is sealed only with a keychain, and survives a time in which that is locked', async () => {
  const bus = await sessionBus()
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', bus.env.DBUS_SESSION_BUS_ADDRESS)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => void vi.unstubAllEnvs().restoreAllMocks())

  const sealer = await openSealer()
  expect(sealer.available()).toBe(false)
  expect(() => sealer.seal('비밀')).toThrow()

  const keychain = await bus.startKeychain()
  await sealer.ready()
  const sealed = sealer.seal('비밀')
  expect(sealer.available()).toBe(true)
  expect(sealed.includes('비밀')).toBe(false)
  const stranger = await openSealer('another-application')
  expect(() => stranger.open(sealed)).toThrow()

  keychain.lock()
  expect((await openSealer()).available()).toBe(false)

  await keychain.stop()
  await bus.startKeychain()
  expect((await openSealer()).open(sealed)).toBe('비밀')
})
