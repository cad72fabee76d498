/*
 * Posts reminders for the income tax return in May, the interim payment in November and the
 * approach of the bookkeeping threshold. Each run loads the ledgers of this year and the last, and
 * `taxReminders` derives from them what is due now. The daily run then skips the keys that it has
 * already remembered. A key contains the year, which is what limits a reminder to once a year.
 */
import type { TaxState } from '@pelmoria/contract'
import { freelanceMonthsIn, retireOf } from '../../tax'
import { defineCheck } from '../check-definition'

const BOOKS_NEAR = 0.9
const MAY = 5
const NOVEMBER = 11

/**
 * Rounds to whole won and groups the digits, so 1234567 becomes "1,234,567원".
 */
const won = (amount: number) => `${Math.round(amount).toLocaleString('ko-KR')}원`

const TAX_REMINDER_COPY = {
  title: '세금 일정',
  may: (lastYear: number) => `${lastYear}년 종합소득세는 5월 31일까지 신고하고 내요.`,
  mayOwe: (amount: number) => `장부 기준 추정으로 약 ${won(amount)}을 더 내야 할 것 같아요.`,
  mayRefund: (amount: number) => `장부 기준 추정으로 약 ${won(amount)}을 돌려받을 것 같아요.`,
  estimate: '참고용 추정이에요. 정확한 금액은 홈택스나 세무사에게 확인해 보세요.',
  nov: '작년에 사업소득이 있었다면 11월 30일까지 내는 종합소득세 중간예납 고지서가 왔는지 확인해 보세요. 금액이 적으면 고지되지 않을 수 있어요. 궁금하면 세무사에게 물어보세요.',
  books: (expected: number, threshold: number) =>
    `올해 예상 수입이 약 ${won(expected)}이에요. ${won(threshold)}을 넘으면 내년부터 복식부기 장부를 써야 해요. 세무사와 미리 상의해 보세요.`,
}

interface Reminder {
  key: string
  text: string
}

/** The tax still to pay for the year. Negative for a refund, 0 if unknown. */
const mayBalance = (last: TaxState | null): number => {
  // Only the first option counts. Without an estimate the result is 0, which the text treats as
  // unknown.
  const best = last?.summary.expected?.options[0]
  if (!best || last.summary.revenue <= 0) return 0
  const wage = best.lines.find(({ key }) => key === 'withheldWage')?.amount ?? 0
  const interim = last.payments.reduce((sum, { kind, amount }) => sum + (kind === 'interim' ? amount : 0), 0)
  // A tax of 1,834,567 less 200,000 withheld from wages, 300,000 withheld from revenue and 100,000
  // paid in the interim leaves 1,234,567.
  return Math.round(best.tax - wage - last.summary.withheld - interim)
}

const filingReminder = (lastYear: number, last: TaxState | null): string => {
  const { may, mayOwe, mayRefund, estimate } = TAX_REMINDER_COPY
  const balance = mayBalance(last)
  // A balance of 0 makes both amount entries false, and the filter drops them. A refund is negated
  // so that the text shows a positive amount.
  return [may(lastYear), balance > 0 && mayOwe(balance), balance < 0 && mayRefund(-balance), estimate]
    .filter(Boolean)
    .join(' ')
}

const taxReminders = (
  now: Date,
  previousYear: TaxState | null,
  { profile, summary }: TaxState,
): Reminder[] => {
  if (!profile) return []
  const year = now.getFullYear()
  const month = now.getMonth() + 1
  // Any one sign of income last year is enough: revenue in the ledger, revenue stated in the
  // profile, or freelance months after a retirement.
  const hadIncome =
    (previousYear?.summary.revenue ?? 0) > 0 ||
    (profile.prevYearRevenue ?? 0) > 0 ||
    (retireOf(profile) !== undefined && freelanceMonthsIn(profile, year - 1).length > 0)
  const { expectedRevenue, booksThreshold } = summary

  const due: Reminder[] = []
  if (month === MAY && hadIncome)
    due.push({ key: `may-${year}`, text: filingReminder(year - 1, previousYear) })
  if (month === NOVEMBER && hadIncome) due.push({ key: `nov-${year}`, text: TAX_REMINDER_COPY.nov })
  // A threshold of 0 must be excluded, because an expected revenue of 0 would reach it. This
  // reminder is not tied to a month.
  if (booksThreshold > 0 && expectedRevenue >= BOOKS_NEAR * booksThreshold) {
    due.push({ key: `books-${year}`, text: TAX_REMINDER_COPY.books(expectedRevenue, booksThreshold) })
  }
  return due
}

/** Reminds of each tax date once a year. */
export default defineCheck({
  id: 'tax-reminders',
  title: TAX_REMINDER_COPY.title,
  schedule: '0 9 * * *',
  app: 'tax',
  async run({ now, tax, post, remembered, remember }) {
    const date = new Date(now)
    const current = await tax?.(date.getFullYear())
    // Without a profile there is nothing to remind of, and last year's ledger is not loaded.
    if (!current) return
    const last = (await tax?.(date.getFullYear() - 1)) ?? null
    for (const { key, text } of taxReminders(date, last, current)) {
      if (remembered(key)) continue
      // The key is stored after the card is posted. If posting throws, the reminder stays due for
      // the next run.
      post(text)
      remember(key)
    }
  },
})
