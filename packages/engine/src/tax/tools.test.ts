/*
 * Runs the two tax tools against a ledger store on a temporary database. `open` returns the store
 * next to the handlers, so a test can propose lines as the agent and then confirm or edit them as
 * the person. The handlers are called without the tool server's schemas, so bad input meets their
 * own checks.
 */
import { expect, test } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { tempDb } from '../../testing/temp-db'
import { Settings } from '../core'
import { IndustryFile } from './industries/industry-file'
import { TaxStore } from './ledger/tax-store'
import { TAX_MCP_COPY, TAX_STORE_COPY } from './texts'
import { taxToolHandlers } from './tools'

const line = (date: string, gross = 1_000_000, payer = '달빛') => ({ date, payer, gross, withheld: 0 })
/**
 * A refused call still resolves: the error comes back as a tool result, not as a rejected promise.
 */
const refusal = (text: string) => ({ isError: true, content: [{ type: 'text', text }] })

const open = (installed = true) => {
  const db = tempDb()
  // Months count from 0, so this is 15 March 2026, and a call without a year means 2026.
  const clock = new FakeClock(new Date(2026, 2, 15).getTime())
  const store = new TaxStore({ db, clock, settings: new Settings(db), emit: () => {} }, new IndustryFile(''))
  return {
    store,
    ...taxToolHandlers({ store: async () => store, installed: () => installed, now: () => clock.now() }),
  }
}

test('proposed lines count only once the person has confirmed or edited them', async () => {
  const { store, tax_propose_income, tax_state } = open()
  // Both lines are kept although they are equal, because proposals are compared with the ledger as
  // it was before the call. The `id` and `confirmed` that the second one brings have no effect.
  await tax_propose_income({
    lines: [line('2026-01-10'), { ...line('2026-01-10'), id: 'x', confirmed: true }],
  })
  const [state, hint] = (await tax_state({})).content
  expect(JSON.parse(String(state?.text)).summary).toMatchObject({ year: 2026, revenue: 0, unconfirmed: 2 })
  expect(hint?.text).toBe(TAX_MCP_COPY.noProfile)

  const [first, second] = store.incomes(2026)
  expect(() => store.saveIncome(first, 'ai')).toThrow(TAX_STORE_COPY.aiNoEdit)
  store.confirmIncome(first?.id)
  // An edit by the person also confirms the line, so revenue becomes 1,000,000 + 5. The source
  // stays 'ai', since editing does not touch it.
  store.saveIncome({ ...second, gross: 5 })
  expect(store.state(2026)).toMatchObject({
    incomes: [{ source: 'ai' }, { source: 'ai' }],
    summary: { revenue: 1_000_005, unconfirmed: 0 },
  })
})

test('a payment that the ledger has is skipped', async () => {
  const { store, tax_propose_income } = open()
  store.saveIncome(line('2025-12-10'))
  store.saveIncome(line('2026-01-10', 1_000_100, '(주)달빛'))
  // The first line equals a stored one, the second is exactly 100 won away from one and is skipped
  // too, and the third is 101 won away and is added.
  const lines = [line('2025-12-10'), line('2026-01-10'), line('2026-01-10', 999_999)]
  expect((await tax_propose_income({ lines })).content[0]?.text.split('\n')).toEqual([
    '제안한 줄 1개(확인 전), 이미 있던 줄 2개. 세금 탭 내역에서 확인을 눌러야 합계에 들어가요.',
    '1번째 줄(2025-12-10 달빛 1,000,000원)은 이미 있어요',
    expect.stringMatching(/^2번째 줄.*넣지 않았어요.*\(\(주\)달빛 1,000,100원\)/),
  ])
  expect(store.incomes(2026)).toHaveLength(2)
})

// In the last two cases a valid line comes first, so an empty ledger shows that it was not stored
// ahead of the bad one. 2025-02-30 has the right form but is not a real day.
test.each([
  [[], TAX_MCP_COPY.badInput],
  [Array(25).fill(line('2026-01-10')), TAX_MCP_COPY.badInput],
  [[line('2026-01-10'), line('2025-02-30')], `2번째 줄: ${TAX_STORE_COPY.badDate}`],
  [[line('2026-01-10'), line('0226-01-10')], `2번째 줄: ${TAX_STORE_COPY.badYear}`],
])('a bad proposal saves nothing: %#', async (lines, text) => {
  const { store, tax_propose_income } = open()
  expect(await tax_propose_income({ lines })).toEqual(refusal(text))
  expect(store.incomes(2026)).toEqual([])
})

test('a year out of range is refused, and everything once the app is off', async () => {
  expect(await open().tax_state({ year: 1999 })).toEqual(refusal('year: 2000–2100'))
  expect(await open(false).tax_state({})).toEqual(refusal(TAX_MCP_COPY.notInstalled))
})
