// What a person sees of their Claude logins, and how a conversation leads to a new login. The engine is simulated.
import type { AccountView, ConversationHistory } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { accountView, conversation, message } from './support/records'

const app = new ApplicationPage()

const QUESTION = message({ role: 'user', text: '인사말을 써 줘' })
/**
 * The label serves as the id too, so `accountId: 'A'` below points at the login labelled A.
 */
const account = (label: string, status: AccountView['status']) => accountView({ id: label, label, status })

/** Opens the assistant. Its conversation ends with a system notice of this kind. */
const open = (kind: string, state: Partial<ConversationHistory>, accounts: AccountView[]) => {
  const notice = message({ id: 'n', role: 'system', text: '계정 이야기 · 더 있어요', meta: { kind } })
  // `messages` comes after the spread, so a test's `state` cannot replace the question and the
  // notice.
  return app.open({
    'zun.history': () => conversation({ ...state, messages: [QUESTION, notice] }),
    'accounts.list': () => ({ accounts, auto: true }),
  })
}

const link = () => app.button('설정에서 계정 추가하기')

test('who is not signed in is led to the accounts, and finds the question back in the composer', async () => {
  const page = await open('needs-check', { phase: 'idle' }, [account('A', 'needs-check')])
  await link().click()
  await page.getByRole('listitem', { name: '계정 A' }).getByText('확인 필요').waitFor()
  // Set before going back, so that the conversation finds login A usable when the page asks again.
  app.answers['accounts.list'] = () => ({ accounts: [account('A', 'standby')], auto: true })
  await app.button('대화로 돌아가기').click()
  // The question went unanswered, so its text waits in the composer to be sent again.
  expect(await app.messageBox().inputValue()).toBe(QUESTION.text)
  await page.getByText('계정 이야기').waitFor()
  await link().waitFor({ state: 'detached' })
})

test('while every login is at its limit, another one can be added until the agent is at work again', async () => {
  const page = await open('all-limited', { phase: 'running', accountId: 'A' }, [account('A', 'limited')])
  // The phase is 'running' here, yet the link must show: the agent is waiting for a login, not
  // working.
  await link().waitFor()
  await page.getByText('Claude 계정 A 사용 중').waitFor()
  await page.getByText('1개 중 · 자동 전환 켜짐').waitFor()
  await page.getByRole('tab', { name: '할 일' }).click()
  await page.getByText('이 PC · Claude 계정 A').waitFor()
  // The to-do tab shows a time and only the part of the notice before the ' · '.
  await page.getByText(/^\d\d:\d\d 계정 이야기$/).waitFor()
  // `accounts.list` still answers that A is limited, so it is this activity alone that takes the
  // link away.
  await app.tell({ type: 'turn.activity', sessionKey: conversation().key, text: '파일 읽기' })
  await link().waitFor({ state: 'detached' })
})

test('no sign-in is offered while some login can be used', async () => {
  const page = await open('needs-check', { phase: 'idle' }, [
    account('A', 'needs-check'),
    account('B', 'standby'),
  ])
  // Waits until the logins are shown; `count()` does not wait, and on a page still loading it
  // would be 0 for the wrong reason.
  await page.getByText('2개 중 · 자동 전환 켜짐').waitFor()
  expect(await link().count()).toBe(0)
})
