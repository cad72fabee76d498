import { expect, test } from 'vitest'
import { pickResetGrant, resetStatusOf } from './reset-grants'

const NOW = Date.parse('2026-03-01T00:00:00Z')
const DAY = 24 * 60 * 60_000
const at = (ms: number) => new Date(ms).toISOString()

const grant = (id: string, more: object = {}) => ({
  id,
  resets_left: 1,
  clears: ['seven_day'],
  usable_now: true,
  ...more,
})

const pick = (more: object) => {
  const status = resetStatusOf({
    cedar_ember: {
      eligible: true,
      exhausted: ['seven_day'],
      weekly_resets_at: at(NOW + DAY),
      grants: [grant('g')],
      ...more,
    },
  })
  const choice = status && pickResetGrant(status, NOW)
  return choice && ('grant' in choice ? choice.grant.id : choice.skip)
}

const givingBack = (used: number) => ({
  clears: [],
  gives_back_weekly: true,
  percent_used: { seven_day_overage_included: used },
})

test.each([
  ['a day before the week ends', {}, 'g'],
  ['less than a day before', { weekly_resets_at: at(NOW + DAY - 1) }, 'reset_soon'],
  ['an unknown end', { weekly_resets_at: 'soon' }, 'reset_soon'],
  ['nobody may', { eligible: false }, 'ineligible'],
  ['no answer', { eligible: 'yes' }, null],
  ['only the short window is full', { exhausted: ['five_hour'] }, 'not_weekly'],
  ['a pause', { cooldown_until: at(NOW + 1) }, 'cooldown'],
  ['a pause that is over', { cooldown_until: at(NOW) }, 'g'],
  [
    'unusable grants',
    {
      grants: [
        grant('a', { paused: true }),
        grant('b', { usable_now: 'yes' }),
        grant('c', { resets_left: 0 }),
        grant('d', { blocking: [{}] }),
        grant('e', { ends_at: at(NOW) }),
        grant('f', { clears: ['five_hour'] }),
        grant('g', givingBack(0)),
        { id: 'h' },
      ],
    },
    'no_grant',
  ],
  [
    'one that clears the week before one that gives some back',
    {
      grants: [
        grant('early', { ...givingBack(5), ends_at: at(NOW + 1) }),
        grant('late', { ends_at: at(NOW + DAY) }),
      ],
    },
    'late',
  ],
  ['the one that ends first', { grants: [grant('open'), grant('ends', { ends_at: at(NOW + DAY) })] }, 'ends'],
])('%s', (_, status, choice) => {
  expect(pick(status)).toBe(choice)
})
