/*
 * Builds the line that describes a call to a tax ledger tool, from the call's raw arguments. The
 * arguments are checked here, and a wrong shape leaves the detail empty.
 */
import { fields } from '@pelmoria/contract'
import { withDetail } from '../approvals'
import type { OwnServer } from '../tool-servers'

/** Sum of the proposed lines; empty when one of them has no amount. */
const incomeTotal = (lines: unknown): string => {
  // `Number.isFinite` converts nothing, so one text amount such as '5000' empties the detail
  // instead of giving a partial total.
  const amounts = Array.isArray(lines) ? lines.map((line) => fields(line).gross) : []
  if (amounts.length === 0 || !amounts.every(Number.isFinite)) return ''
  const total = amounts.reduce<number>((sum, amount) => sum + Number(amount), 0)
  return `${amounts.length}줄 · 합계 ${total.toLocaleString('ko-KR')}원`
}

export const TAX_SERVER: OwnServer = {
  name: 'pelmoria-tax',
  tools: {
    tax_state: ({ year }) => ({
      line: withDetail('세금 장부 보기', Number.isInteger(year) ? `${year}년` : ''),
      unasked: 'auto',
      sends: false,
    }),
    tax_propose_income: ({ lines }) => ({
      line: withDetail('세금 장부에 수입 제안', incomeTotal(lines)),
      unasked: 'always',
    }),
  },
}
