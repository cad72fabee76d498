import { expect, test } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { tempAccounts, writeLogin } from '../../testing/logins'
import { tempDb } from '../../testing/temp-db'
import { AccountUsage } from './account-usage'
import type { UsageRead } from './usage'

const setUp = async () => {
  const [db, clock] = [tempDb(), new FakeClock()]
  const accounts = tempAccounts(db, clock)
  const { id } = await accounts.add(writeLogin('ann'))
  const reads: ((read: UsageRead) => void)[] = []
  const freed: string[] = []
  const usage = new AccountUsage({
    accounts,
    clock,
    log: () => {},
    read: () => new Promise((resolve) => reads.push(resolve)),
    freed: (accountId) => freed.push(accountId),
  })
  return { accounts, clock, id, reads, freed, usage }
}

test('nobody waits long for a usage; the last known one serves meanwhile, and for a minute', async () => {
  const { usage, clock, id, reads } = await setUp()
  const first = [usage.usageOf(id), usage.usageOf(id)]
  await clock.advance(400)
  expect(await Promise.all(first)).toEqual([null, null])
  reads[0]?.({ pct: 40, full: false })
  await clock.advance(0)
  await clock.advance(59_000)
  expect(await usage.usageOf(id)).toBe(40)
  expect(reads).toHaveLength(1)
  await clock.advance(1000)
  const old = usage.usageOf(id)
  await clock.advance(400)
  expect(await old).toBe(40)
  expect(reads).toHaveLength(2)
  expect(await usage.usageOf('gone')).toBeNull()
})

test('after the clock was set back, a usage is read again and lifts a limit', async () => {
  const { usage, accounts, clock, id, reads, freed } = await setUp()
  const reading = async () => {
    const asked = usage.usageOf(id)
    await clock.advance(0)
    reads.pop()?.({ pct: 40, full: false })
    return asked
  }
  await reading()
  accounts.markLimited(id, clock.now() + 3_600_000)
  usage.recordLimit(id)
  clock.sleep(-7_200_000)
  await reading()
  expect(freed).toEqual([id])
})

test('a reading lifts a limit only when it began after the limit was met', async () => {
  const { usage, accounts, clock, id, reads, freed } = await setUp()
  const early = usage.reread(id)
  await clock.advance(10)
  accounts.markLimited(id, clock.now() + 3_600_000)
  usage.recordLimit(id)
  reads[0]?.({ pct: 5, full: false })
  await early
  expect(accounts.view(id)?.status).toBe('limited')
  await clock.advance(10)
  const late = usage.reread(id)
  await clock.advance(0)
  reads[1]?.({ pct: 5, full: false })
  await late
  expect(accounts.view(id)?.status).toBe('standby')
  expect(freed).toEqual([id])
})
