/*
 * Checks what the device list and the host key keep on disk through restarts, failed reads, failed
 * writes and copies of the data folder. A restart is played by building a second registry, or
 * loading the key again, from the same file. Faults are made with real folders placed where a file
 * is expected.
 */
import fs from 'node:fs'
import { expect, test, vi } from 'vitest'
import { tempFile } from '../../testing/temp-file'
import { toB64 } from '../bytes'
import { DeviceRegistry, loadOrCreateHostKeys } from '.'

/**
 * Replaces the file with a folder, which cannot be read as a file even by root. Returns a function that restores it.
 */
const makeUnreadable = (file: string) => {
  fs.renameSync(file, `${file}.away`)
  fs.mkdirSync(file)
  return () => {
    fs.rmdirSync(file)
    fs.renameSync(`${file}.away`, file)
  }
}

test('devices outlast a restart, known by a token that is not stored', () => {
  const file = tempFile('devices.json')
  const first = new DeviceRegistry(file, () => 5)
  const [mine, theirs, gone] = [first.add('가', 'me'), first.add('나', 'other'), first.add('다', 'me')]
  first.touch(mine.device.id)
  // The second revoke finds the id already in the outbox and does not add it again. With `false`,
  // the id is not queued for the relay at all.
  first.revoke(gone.device.id)
  first.revoke(gone.device.id)
  first.revoke('never-invited', false)

  const registry = new DeviceRegistry(file)
  expect(registry.list('me')).toEqual([{ ...mine.device, lastSeenAt: 5 }])
  expect(registry.list(null)).toEqual([])
  expect([theirs.token, gone.token, ''].map((token) => registry.validate(token)?.label)).toEqual([
    '나',
    undefined,
    undefined,
  ])
  expect(registry.revokeOutbox).toEqual([gone.device.id])
  expect(fs.readFileSync(file, 'utf8')).not.toContain(mine.token)
})

// The last text does have a list, but its entry is no device and is filtered out.
test.each(['', '{"v":1}', '{"devices":[null]}'])('the list %j reads as empty', (text) => {
  const file = tempFile('devices.json')
  fs.writeFileSync(file, text)
  const registry = new DeviceRegistry(file)
  const { device } = registry.add('가', 'me')
  expect([registry.list('me'), registry.revokeOutbox]).toEqual([[device], []])
})

test('a list that cannot be read for a while loses no device', () => {
  const file = tempFile('devices.json')
  const { token } = new DeviceRegistry(file).add('가', 'me')
  const restore = makeUnreadable(file)
  // A new registry is needed, since the first one holds the list in memory and would not read the
  // file.
  const registry = new DeviceRegistry(file)
  expect(registry.list('me')).toEqual([])
  expect(() => registry.validate(token)).toThrow()
  expect(() => registry.add('나', 'me')).toThrow()
  restore()
  // The failed reads were not remembered, so this `add` reads the restored file and extends the
  // saved list instead of replacing it.
  registry.add('다', 'me')
  expect(new DeviceRegistry(file).list('me').map(({ label }) => label)).toEqual(['가', '다'])
})

test('a device that could not be written is not paired', () => {
  const file = tempFile('devices.json')
  // A folder in this place makes the save fail. The list in memory is replaced only after the
  // write, so it stays empty.
  fs.mkdirSync(`${file}.tmp`)
  const registry = new DeviceRegistry(file)
  expect(() => registry.add('가', 'me')).toThrow()
  expect(registry.list('me')).toEqual([])
})

test('each copy of the data folder gets a key of its own, and its devices pair again', async () => {
  const file = tempFile('key.json')
  const original = await loadOrCreateHostKeys(file)
  // The first call fails before the new key is written, so the second load still sees a copied
  // folder and calls it again.
  const onCopied = vi.fn().mockImplementationOnce(() => {
    throw new Error('disk full')
  })
  await expect(loadOrCreateHostKeys(file, 'a', onCopied)).rejects.toThrow('disk full')
  const copy = await loadOrCreateHostKeys(file, 'a', onCopied)
  // Id 'a' now matches the stored one, and without an id the check for a copy is skipped. Neither
  // load calls `onCopied`, so the count stays at 2.
  for (const copyId of ['a', undefined]) {
    expect(await loadOrCreateHostKeys(file, copyId, onCopied)).toEqual(copy)
  }
  expect(onCopied).toHaveBeenCalledTimes(2)
  const next = await loadOrCreateHostKeys(file, 'b')
  expect(new Set([original, copy, next].map(({ relayHostId }) => relayHostId)).size).toBe(3)

  const devices = tempFile('devices.json')
  const registry = new DeviceRegistry(devices)
  registry.startOver()
  expect(registry.pairAgain).toBe(false)
  registry.add('가', 'me')
  // The second run finds an empty list, yet must keep the mark that the first one set. Only a new
  // pairing clears it.
  for (const _start of [1, 2]) registry.startOver()
  expect([new DeviceRegistry(devices).pairAgain, registry.list('me')]).toEqual([true, []])
  registry.add('나', 'me')
  expect(new DeviceRegistry(devices).pairAgain).toBe(false)
})

test('the host key is kept through a read error, and replaced only when malformed', async () => {
  const file = tempFile('key.json')
  const keys = await loadOrCreateHostKeys(file)
  const restore = makeUnreadable(file)
  await expect(loadOrCreateHostKeys(file)).rejects.toMatchObject({ syscall: 'read' })
  restore()
  expect(await loadOrCreateHostKeys(file)).toEqual(keys)

  // Valid base64, but one byte shorter than a key, so the length check rejects it and a new key is
  // written.
  fs.writeFileSync(file, JSON.stringify({ v: 1, secretKeyB64: toB64(keys.secretKey.subarray(1)) }))
  const next = await loadOrCreateHostKeys(file)
  expect(next.relayHostId).not.toBe(keys.relayHostId)
  expect(await loadOrCreateHostKeys(file)).toEqual(next)
})
