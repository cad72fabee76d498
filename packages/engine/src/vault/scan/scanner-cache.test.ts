import type { SecretValue } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import { FakeClock } from '../../../testing/fake-clock'
import { ScannerCache } from './scanner-cache'

test('after a drop the scanner is built anew only when a value has changed', () => {
  const stored: SecretValue = { name: 'a', field: 'KEY', type: 'text', value: 'the-old-value' }
  const cache = new ScannerCache({ secretValues: () => [{ ...stored }] }, new FakeClock())
  const first = cache.vaultScanner()
  cache.invalidate()
  expect(cache.vaultScanner()).toBe(first)
  stored.value = 'the-new-value'
  cache.invalidate()
  expect(cache.vaultScanner().redact('the-old-value the-new-value').text).toBe('the-old-value [비밀:a.KEY]')
})

test("a run's own values do not displace the vault's scanner", () => {
  const stored: SecretValue = { name: 'a', field: 'password', type: 'text', value: 'the-password' }
  const cache = new ScannerCache({ secretValues: () => [stored] }, new FakeClock())
  const scanner = cache.vaultScanner()
  const withUser = () => cache.scannerOf([stored, { ...stored, field: 'username', value: 'the-username' }])
  const forRun = withUser()
  expect(cache.scannerOf([stored])).toBe(scanner)
  expect(withUser()).toBe(forRun)
})

test.each(['30 s', 'invalidate', 'endBackOff'] as const)(
  'a closed vault is asked again after %s',
  async (what) => {
    const secretValues = vi.fn<() => SecretValue[] | null>().mockReturnValueOnce(null)
    secretValues.mockReturnValue([{ name: 'a', field: 'KEY', type: 'text', value: 'long-enough' }])
    const clock = new FakeClock()
    const cache = new ScannerCache({ secretValues }, clock)
    const finds = () => cache.vaultScanner().find('long-enough') !== null

    expect(finds()).toBe(false)
    await clock.advance(29_999)
    expect(finds()).toBe(false)
    if (what === '30 s') await clock.advance(1)
    else cache[what]()
    expect([finds(), finds()]).toEqual([true, true])
    expect(secretValues).toHaveBeenCalledTimes(2)
  },
)
