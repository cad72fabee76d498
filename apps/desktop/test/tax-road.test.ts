// The tax planner as a person uses it: the started application, and the real Claude program with its tools.
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import type { ModelInput } from '@pelmoria/stand-ins/model'
import { expect } from 'vitest'
import { openWithAgent } from './support/agent-application'
import { APPLICATION_NEEDS } from './support/started-application'
import { SCREEN_NEEDS } from './support/virtual-screen'

/**
 * Without the programs for the virtual screen and the started application, the test is skipped.
 */
const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS)

const TOOL = 'mcp__pelmoria-tax__tax_'
const RECEIPT = { date: '2025-11-10', payer: '별빛랩', gross: 30_000_000, withheld: 990_000 }

/**
 * Plays the model. It keeps no state and picks each step from the input: the request loads the
 * skill, then no results lead to the proposal, one result to reading the year, and two to the
 * answer.
 */
const script = ({ text, results, failed }: ModelInput) => {
  if (text === '이 영수증을 넣어 줘') return { tool: 'Skill', input: { skill: 'pelmoria:taxpelmoria' } }
  // The skill's text arrives as a message of its own.
  if (!text.includes('# TaxPelmoria')) return '네'
  // A failed tool ends the turn with its error as the reply, instead of moving on to the next
  // call.
  if (failed) return `하지 못했어요: ${results.at(-1)}`
  const calls = [
    { tool: `${TOOL}propose_income`, input: { lines: [RECEIPT] } },
    { tool: `${TOOL}state`, input: { year: 2025 } },
  ]
  // The number is taken from the tool's own result, so the reply shows what the ledger really
  // returned.
  return (
    calls[results.length] ?? `장부의 수입은 ${/"revenue": (\d+)/.exec(String(results.at(-1)))?.[1]}원이에요`
  )
}

test('a freelancer installs the app, plans, and keeps a year by hand and through the agent', async () => {
  const { page, button } = await openWithAgent(tempFolder(), script)
  // Exact, because '날짜' is also part of the label '낸 돈 날짜'.
  const field = (name: string | RegExp) => page.getByLabel(name, { exact: true })
  const waitForText = (text: string | RegExp) => page.getByText(text).first().waitFor()

  await button(/사용 중/).click()
  await button('앱 화면 열기').click()
  await page.getByRole('listitem', { name: 'TaxPelmoria' }).getByRole('button', { name: '설치' }).click()
  await page.getByRole('region', { name: 'TaxPelmoria 설정' }).waitFor()
  await button(/^타모/).click()
  await page.getByRole('tab', { name: '세금' }).click()
  await waitForText('먼저 계산해 보기에서')

  await button('계산해 보기').click()
  const search = page.getByRole('textbox', { name: '업종' })
  await search.fill('우주비행사')
  await waitForText('업종 표가 아직 일부만 들어 있어요')
  await search.fill('940926')
  await button(/^소프트웨어프리랜서/).click()
  await waitForText('단순경비율 64.4% (4천만 원 넘는 부분 50.2%) · 기준경비율 20.9%')
  await field(/^월 계약액 \(/).fill('400')
  await field(/^퇴직 전 연봉/).fill('4,800')
  await field('퇴직일').fill('0025-06-30') // A date field turns a two-digit year into this.
  await button('저장하고 계산').click()
  await waitForText('날짜는 YYYY-MM-DD로')
  await field('퇴직일').fill('2025-06-30')
  await field('한부모').check()
  await button('저장하고 계산').click()
  await waitForText('한부모공제는')
  await field('한부모').uncheck()
  // A half-filled date must be refused like a malformed one, not taken as no date.
  await field('퇴직일').press('Backspace') // Clears one part of the date.
  await button('저장하고 계산').click()
  await waitForText('날짜는 YYYY-MM-DD로')
  await field('퇴직일').fill('2025-06-30')
  await button('저장하고 계산').click()
  await page.getByRole('img', { name: /^월 계약액에 따른 실수령/ }).waitFor()
  const retireYear = page.getByRole('region', { name: '2025 퇴직한 해' })
  await retireYear.getByRole('button', { name: '다른 방법 2개' }).click()
  await retireYear.getByRole('button', { name: /^간편장부 기장/ }).click()
  await retireYear.getByText('세무사 기장 수수료').waitFor()

  await button('내역').click()
  // Both sections have a button with this name, so it is looked up within its region.
  const add = (section: string) =>
    page.getByRole('region', { name: section }).getByRole('button', { name: '추가' }).click()
  await field('날짜').fill('2025-08-10')
  await field('지급처').fill('달빛소프트')
  // Separators without digits must be refused, not read as zero.
  await field('총액 (원)').fill(' ,')
  await add('받은 돈')
  await waitForText('금액은 0 이상의')
  await field('총액 (원)').fill('10,000,000')
  // A blank amount is accepted here. The totals below then include 330,000 for this line, 3.3% of
  // 10,000,000.
  await field('원천징수 (원)').fill(' ')
  await add('받은 돈')
  await button('달빛소프트 지우기').waitFor()
  await field('낸 돈 날짜').fill('2025-09-10')
  await field('종류').selectOption('건강보험')
  await field('금액 (원)').fill('250000')
  await add('낸 돈')
  await button('건강보험 지우기').click()
  // The payment has to come back, since the totals below count it.
  await button('되돌리기').click()
  await button('건강보험 지우기').waitFor()

  // Must equal the text that `script` compares with, or the skill is not loaded.
  await page.getByRole('textbox', { name: '메시지 입력' }).fill('이 영수증을 넣어 줘')
  await page.keyboard.press('Enter')
  // Still only the line entered by hand: the agent's 30,000,000 is a proposal and does not count
  // until the person confirms it.
  await waitForText('장부의 수입은 10000000원이에요')
  await button('확인').click()
  await button('확인').waitFor({ state: 'detached' })
  await button('현황').click()
  const figures = () => page.getByRole('region', { name: '세금' }).getByRole('definition').allInnerTexts()
  // Income is 10,000,000 + 30,000,000, withheld tax 330,000 + 990,000 = 1,320,000, and payments
  // 250,000. Polled, as the figures may appear after the view does.
  await expect
    .poll(async () => (await figures()).slice(0, 4))
    .toEqual(['4,000만 원', '132만 원', '25만 원', '4,000만 원'])
  await waitForText('복식부기 의무 기준 연 7,500만 원')

  // Returning to the planner must show the saved industry again.
  await button('계산해 보기').click()
  await waitForText('소프트웨어프리랜서')
})
