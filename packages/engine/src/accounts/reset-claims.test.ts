import { expect, test } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { tempAccounts, writeLogin } from '../../testing/logins'
import { tempDb } from '../../testing/temp-db'
import { Settings } from '../core'
import { AccountUsage } from './account-usage'
import { ResetClaims } from './reset-claims'
import type { ClaimOutcome } from './reset-coupon'

const USED: ClaimOutcome = { kind: 'used', grantId: 'g', resetsLeft: 0, left: 2 }
const refused = (result: string): ClaimOutcome => ({ kind: 'refused', grantId: 'g', result, reason: null })

/** Creates two logins at their limit, and a vendor whose reply to a claim the test decides. */
const setUp = async (outcome: (claim: number) => ClaimOutcome | Promise<ClaimOutcome>) => {
  const [db, clock] = [tempDb(), new FakeClock()]
  const accounts = tempAccounts(db, clock)
  const settings = new Settings(db)
  const [a, b] = [(await accounts.add(writeLogin('ann'))).id, (await accounts.add(writeLogin('ben'))).id]
  for (const id of [a, b]) accounts.markLimited(id, clock.now() + 100 * 3_600_000)
  const logged: unknown[] = []
  const told: string[] = []
  const claims: (string | undefined)[] = []
  const world = { full: false }
  const log = (kind: string, _: string | null, detail: object) => {
    if (kind === 'account.coupon') logged.push(detail)
  }
  const usage = new AccountUsage({
    accounts,
    clock,
    log,
    read: async () => ({ pct: null, full: world.full }),
    freed: () => {},
  })
  const resets = new ResetClaims({
    accounts,
    usage,
    clock,
    settings,
    log,
    claim: async (file, { claiming }) => {
      claims.push(accounts.rows().find(({ dir }) => file.startsWith(dir))?.label)
      claiming?.(777)
      return outcome(claims.length)
    },
    post: (text) => told.push(text),
    notify: (title, body) => told.push(`${title}: ${body}`),
  })
  return { accounts, clock, settings, a, b, resets, claims, logged, told, world }
}

test('a used grant frees its login, and the person learns it', async () => {
  const { resets, a, claims, told, accounts } = await setUp(() => USED)
  await resets.useCoupon(a)
  expect(claims).toEqual(['A'])
  expect(accounts.view(a)?.status).toBe('standby')
  const card =
    '계정 A가 주간 사용량 한도에 닿아서 초기화 쿠폰 1장을 썼어요. 남은 쿠폰 2장. 한도가 풀려서 기다리던 대화를 이어 가요.'
  expect(told).toEqual([card, `초기화 쿠폰을 썼어요: ${card}`])
})

test('a limit that is still there half a minute after the claim is told too', async () => {
  const { resets, a, told, world, clock } = await setUp(() => USED)
  world.full = true
  const run = resets.useCoupon(a)
  for (const wait of [0, 5000, 29_999]) await clock.advance(wait)
  expect(told).toEqual([])
  await clock.advance(1)
  await run
  expect(told[0]).toMatch(/그런데 아직 한도가 풀리지 않았어요\. 주간 초기화를 기다려요\.$/)
})

test('the other limited logins are tried as well, unless the person changes logins themselves', async () => {
  const { resets, accounts, a, b, claims } = await setUp(() => refused('already_used'))
  await Promise.all([resets.useCoupon(b), resets.useCoupon(a), resets.useCoupon(a)])
  expect(claims).toEqual(['B', 'A', 'A', 'B'])
  accounts.setAuto(false)
  await resets.useCoupon(a)
  expect(claims.slice(4)).toEqual(['A'])
  accounts.setAuto(true)
  accounts.clearLimited(b)
  await resets.useCoupon(a)
  expect(claims).toHaveLength(5)
})

test('only a claim that was decided counts for the week', async () => {
  const { resets, settings, a } = await setUp((claim) => refused(claim === 1 ? 'try_later' : 'already_used'))
  await resets.tryAccount(a)
  expect(settings.get(`coupon.triedFor.${a}`)).toBeUndefined()
  await resets.tryAccount(a)
  expect(settings.get(`coupon.triedFor.${a}`)).toBe('777')
})

test('what comes of a claim after the end is not told', async () => {
  const { resets, a, logged, told } = await setUp(async () => {
    resets.stop()
    return USED
  })
  await resets.useCoupon(a)
  expect([logged, told]).toEqual([[], []])
})
