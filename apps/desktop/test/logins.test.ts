// What a person sees of their Claude logins, and how they sign in from a conversation, with an engine played by the test.
import type { AccountView, ChatMessage, EngineEvent } from '@pelmoria/contract'
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { findBrowser } from '../../../scripts/find-browser.mjs'
import { openApplication } from '../../../scripts/testing/application-page'

let browser: Browser
let page: Page

beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findBrowser(), chromiumSandbox: false })
})
afterAll(() => browser?.close())
afterEach(() => page?.close())

const QUESTION: ChatMessage = { id: 'q', role: 'user', text: '인사말을 써 줘', ts: 1 }
const HISTORY = { key: 'zun:pc', approvals: [], todos: [], createdFiles: [], held: 0, accountId: null }
const account = (label: string, status: AccountView['status']): AccountView => ({
  id: label,
  label,
  emailMasked: 'an***@example.com',
  status,
  limitedUntil: null,
  usagePct: null,
})

/** Opens the assistant, whose conversation ends with a notice of the system. */
const open = async (kind: string, state: object, accounts: AccountView[], add: () => void = () => {}) => {
  const notice = { id: 'n', role: 'system', text: '계정 이야기 · 더 있어요', ts: 2, meta: { kind } }
  const answers: Record<string, () => unknown> = {
    'project.list': () => ({ projects: [] }),
    'accounts.list': () => ({ accounts, auto: true }),
    'accounts.add': add,
  }
  page = await openApplication(browser, {
    engine: (method) => answers[method]?.() ?? { ...HISTORY, ...state, messages: [QUESTION, notice] },
  })
  page.setDefaultTimeout(10_000)
}

const tell = (event: EngineEvent) => page.evaluate(`tell(${JSON.stringify(event)})`)
const signIn = (name: string) => page.getByRole('region', { name, exact: true })
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()

test('who is not signed in does so from the conversation and gets the question back', async () => {
  let pressed = 0
  await open('needs-check', { phase: 'idle' }, [account('A', 'needs-check')], () => {
    if (++pressed === 1) throw new Error('창이 닫혔어요')
  })
  await press('Claude 계정 추가')
  await page.getByText('계정을 추가하지 못했어요 · 창이 닫혔어요').waitFor()
  await press('Claude 계정 추가')
  await signIn('Claude 로그인').waitFor({ state: 'detached' })
  expect(await page.getByRole('textbox', { name: '메시지 입력' }).inputValue()).toBe(QUESTION.text)
})

test('while every login is at its limit, another one can be added until the agent is at work again', async () => {
  await open('all-limited', { phase: 'running', accountId: 'A' }, [account('A', 'limited')])
  await signIn('Claude 계정').waitFor()
  await page.getByText('Claude 계정 A 사용 중').waitFor()
  await page.getByText('1개 중 · 자동 전환 켜짐').waitFor()
  await page.getByRole('tab', { name: '할 일' }).click()
  await page.getByText('이 PC · Claude 계정 A').waitFor()
  await page.getByText(/^\d\d:\d\d 계정 이야기$/).waitFor()
  await tell({ type: 'turn.activity', sessionKey: HISTORY.key, text: '파일 읽기' })
  await signIn('Claude 계정').waitFor({ state: 'detached' })
})

test('no sign-in is offered while some login can be used', async () => {
  await open('needs-check', { phase: 'idle' }, [account('A', 'needs-check'), account('B', 'standby')])
  await page.getByText('2개 중 · 자동 전환 켜짐').waitFor()
  expect(await page.getByRole('button', { name: 'Claude 계정 추가' }).count()).toBe(0)
})
