// What a person sees of their Claude logins, and how they sign in from a conversation, with an engine played by the test.
import type { AccountView, ConversationHistory } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { accountView, conversation, message } from './support/records'

const app = new ApplicationPage()

const QUESTION = message({ role: 'user', text: '인사말을 써 줘' })
const account = (label: string, status: AccountView['status']) => accountView({ id: label, label, status })

/** Opens the assistant, whose conversation ends with a notice of the system. */
const open = (kind: string, state: Partial<ConversationHistory>, accounts: AccountView[], add = () => {}) => {
  const notice = message({ id: 'n', role: 'system', text: '계정 이야기 · 더 있어요', meta: { kind } })
  return app.open({
    'zun.history': () => conversation({ ...state, messages: [QUESTION, notice] }),
    'accounts.list': () => ({ accounts, auto: true }),
    'accounts.add': () => {
      add()
      return { account: accountView() }
    },
  })
}

const signIn = (name: string) => app.page.getByRole('region', { name, exact: true })

test('who is not signed in does so from the conversation and gets the question back', async () => {
  let pressed = 0
  const page = await open('needs-check', { phase: 'idle' }, [account('A', 'needs-check')], () => {
    if (++pressed === 1) throw new Error('창이 닫혔어요')
  })
  await app.button('Claude 계정 추가').click()
  await page.getByText('계정을 추가하지 못했어요 · 창이 닫혔어요').waitFor()
  await app.button('Claude 계정 추가').click()
  await signIn('Claude 로그인').waitFor({ state: 'detached' })
  expect(await app.messageBox().inputValue()).toBe(QUESTION.text)
})

test('while every login is at its limit, another one can be added until the agent is at work again', async () => {
  const page = await open('all-limited', { phase: 'running', accountId: 'A' }, [account('A', 'limited')])
  await signIn('Claude 계정').waitFor()
  await page.getByText('Claude 계정 A 사용 중').waitFor()
  await page.getByText('1개 중 · 자동 전환 켜짐').waitFor()
  await page.getByRole('tab', { name: '할 일' }).click()
  await page.getByText('이 PC · Claude 계정 A').waitFor()
  await page.getByText(/^\d\d:\d\d 계정 이야기$/).waitFor()
  await app.tell({ type: 'turn.activity', sessionKey: conversation().key, text: '파일 읽기' })
  await signIn('Claude 계정').waitFor({ state: 'detached' })
})

test('no sign-in is offered while some login can be used', async () => {
  const page = await open('needs-check', { phase: 'idle' }, [
    account('A', 'needs-check'),
    account('B', 'standby'),
  ])
  await page.getByText('2개 중 · 자동 전환 켜짐').waitFor()
  expect(await app.button('Claude 계정 추가').count()).toBe(0)
})
