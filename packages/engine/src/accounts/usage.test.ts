import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startLoginService } from '../../testing/login-service'
import { writeLogin } from '../../testing/logins'
import { fetchUsage, usageReadOf } from './usage'

test.each([
  [
    { five_hour: { utilization: 100 }, seven_day: { utilization: 20 } },
    { pct: 100, full: true },
  ],
  [
    { five_hour: { used_percentage: 30 }, seven_day: { utilization: 12, used_percentage: 99 } },
    { pct: 30, full: false },
  ],
  [{ five_hour: { utilization: 130 } }, { pct: 100, full: true }],
  [{ limits: [{ percent: 100 }, null] }, { pct: null, full: true }],
  [{ five_hour: { utilization: 'much' } }, { pct: null, full: null }],
  [null, { pct: null, full: null }],
])('reads %j', (answer, read) => {
  expect(usageReadOf(answer)).toEqual(read)
})

const read = async ({ expired = false, works = 'old' }: { expired?: boolean; works?: string }) => {
  const service = await startLoginService(({ token }) =>
    token === works ? { five_hour: { utilization: 7 } } : 401,
  )
  const folder = writeLogin('old', undefined, expired ? 1 : Date.now() + 1000)
  const log: string[] = []
  let renewals = 0
  const usage = await fetchUsage(join(folder, '.credentials.json'), {
    api: service.api,
    now: Date.now(),
    refresh: async (dir) => {
      renewals++
      if (works === 'new') writeLogin('new', dir)
      else throw new Error('claude exited 1: no')
    },
    log: (line) => log.push(line),
  })
  return { pct: usage.pct, renewals, log, asked: service.requests.map(({ token }) => token) }
}

test('a login that has run out is renewed before or after it is refused, but once', async () => {
  expect(await read({})).toEqual({ pct: 7, renewals: 0, log: [], asked: ['old'] })
  expect(await read({ expired: true, works: 'new' })).toMatchObject({ pct: 7, renewals: 1, asked: ['new'] })
  expect(await read({ works: 'new' })).toMatchObject({ pct: 7, renewals: 1, asked: ['old', 'new'] })
  const failed = { pct: null, renewals: 1, log: ['refresh failed: claude exited 1: no', 'HTTP 401'] }
  expect(await read({ expired: true, works: 'none' })).toEqual({ ...failed, asked: ['old'] })
})

test('no failure tells the token', async () => {
  const { api } = await startLoginService()
  const log: string[] = []
  const file = join(writeLogin('secret\nvalue'), '.credentials.json')
  expect(await fetchUsage(file, { api, now: 0, log: (line) => log.push(line) })).toEqual({
    pct: null,
    full: null,
  })
  expect(log).toEqual(['malformed token'])
})
