import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startLoginService } from '../../testing/login-service'
import { writeLogin } from '../../testing/logins'
import { useResetCoupon } from './reset-coupon'

const WEEK_ENDS = '2026-03-08T00:00:00.000Z'
const NOW = Date.parse('2026-03-01T00:00:00Z')
const grant = { id: 'weekly-1', resets_left: 2, clears: ['seven_day'], usable_now: true }

const claim = async ({
  answer = {},
  grants = [grant],
  triedFor = null,
}: {
  answer?: object | number
  grants?: object[]
  triedFor?: number | null
}) => {
  const { api, requests } = await startLoginService(({ what }) =>
    what.startsWith('GET')
      ? { cedar_ember: { eligible: true, exhausted: ['seven_day'], weekly_resets_at: WEEK_ENDS, grants } }
      : answer,
  )
  const marks: number[] = []
  const outcome = await useResetCoupon(join(writeLogin('ann'), '.credentials.json'), {
    api,
    now: NOW,
    triedFor,
    claiming: (at) => marks.push(at),
  })
  return { outcome, marks, requests }
}

test('a grant is claimed for the organisation of the login, after the week is marked', async () => {
  const { outcome, marks, requests } = await claim({ answer: { result: 'reset', resets_left: 1 } })
  expect(outcome).toEqual({ kind: 'used', grantId: 'weekly-1', resetsLeft: 1, left: 1 })
  expect(marks).toEqual([Date.parse(WEEK_ENDS)])
  expect(requests.map(({ what }) => what)).toEqual([
    'GET /api/oauth/usage?cedar_ember=1&skip_spend=1',
    'GET /api/oauth/profile',
    'POST /api/organizations/0123456789abcdef0123456789abcdef0123/reset_rate_limits',
  ])
  expect(requests[2]).toMatchObject({
    headers: { 'user-agent': 'claude-cli/2.1.329 (external, cli)', 'anthropic-beta': 'oauth-2025-04-20' },
    body: {
      program: 'cedar_ember',
      grant_id: 'weekly-1',
      request_id: expect.stringMatching(/^[0-9a-f-]{36}$/),
    },
  })
})

test.each([
  [{ answer: 429 }, { kind: 'refused', grantId: 'weekly-1', result: 'rate_limited', reason: null }],
  [
    { answer: { result: 'already_used', reason: 'once a week' } },
    { kind: 'refused', grantId: 'weekly-1', result: 'already_used', reason: 'once a week' },
  ],
  [{ answer: 500 }, { kind: 'failed', why: 'claim HTTP 500' }],
  [{ answer: { result: 1 } }, { kind: 'failed', why: 'unreadable claim answer' }],
  [{ grants: [{ ...grant, id: '../x' }] }, { kind: 'failed', why: 'malformed grant id' }],
  [{ triedFor: NOW + 1 }, { kind: 'skipped', why: 'tried_this_week' }],
])('%j', async (setup, outcome) => {
  expect((await claim(setup)).outcome).toEqual(outcome)
})
