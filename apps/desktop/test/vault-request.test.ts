// The card with which an agent asks the person for a new secret, in the page of the PC that stores it.
import type { Approval } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { conversation } from './support/records'

const app = new ApplicationPage()

const card: Approval = {
  id: 'card',
  sessionKey: conversation().key,
  tool: 'mcp__pelmoria-vault__secret_request',
  summary: '값을 넣어 줄래요?\n이름: kakao',
  input: { name: 'kakao', kind: 'token', fields: ['ID', 'KEY'] },
  status: 'pending',
  noEdit: true,
}

test('the person types what the browser has not filled in, and the card says why it could not be kept', async () => {
  let filled = { fields: [] as string[], from: {} }
  const page = await app.open({
    'zun.history': () => conversation({ phase: 'running', approvals: [card] }),
    'vault.requestFilled': () => filled,
    'vault.answerRequest': () => {
      throw new Error('비밀 보관함이 열려 있지 않아요')
    },
  })
  const requestCard = page.getByRole('region', { name: '승인 요청 · 값을 넣어 줄래요?' })
  const save = requestCard.getByRole('button', { name: '보관함에 저장' })
  await requestCard.getByLabel('ID', { exact: true }).fill('me')
  expect(await save.isDisabled()).toBe(true)
  // The person leaves the conversation to look up the other value, and comes back. The card must keep the typed ID.
  await app.button('자동화').click()
  await app.button(/^타모/).click()

  filled = { fields: ['KEY'], from: { KEY: 'https://dev.kakao.test:8443' } }
  await app.tell({ type: 'vault.requestFilled', id: 'card', ...filled })
  await requestCard.getByPlaceholder('dev.kakao.test:8443에서 채웠어요').waitFor()
  expect(await save.isEnabled()).toBe(true)
  await requestCard.getByLabel('ID', { exact: true }).press('Enter')
  await requestCard.getByText('비밀 보관함이 열려 있지 않아요').waitFor()
  expect(app.called('vault.answerRequest')).toEqual([{ id: 'card', values: { ID: 'me' } }])
  expect(await requestCard.getByLabel('ID', { exact: true }).inputValue()).toBe('me')

  // A single-line field would join the lines of a private key.
  await requestCard.getByLabel('ID', { exact: true }).evaluate((box) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', '-----BEGIN KEY-----\r\nMIGT\r\n')
    box.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  })
  await save.click()
  await expect
    .poll(() => app.called('vault.answerRequest').at(-1))
    .toEqual({ id: 'card', values: { ID: '-----BEGIN KEY-----\nMIGT' } })

  // The agent was stopped, so the typed secret is gone.
  await app.tell({ type: 'approval.decided', approval: card })
  await requestCard.waitFor({ state: 'detached' })
  await app.tell({ type: 'approval.requested', approval: card })
  expect(await requestCard.getByLabel('ID', { exact: true }).inputValue()).toBe('')
})
