// The card on which an agent asks for a new secret, in the page of the PC that would keep it.
import type { Approval, ConversationHistory, EngineEvent } from '@pelmoria/contract'
import { type Browser, chromium } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { findBrowser } from '../../../scripts/find-browser.mjs'
import { openApplication } from '../../../scripts/testing/application-page'

const KEY = 'zun:pc'

const card: Approval = {
  id: 'card',
  sessionKey: KEY,
  tool: 'mcp__pelmoria-vault__secret_request',
  summary: '값을 넣어 줄래요?\n이름: kakao',
  input: { name: 'kakao', kind: 'token', fields: ['ID', 'KEY'] },
  status: 'pending',
  noEdit: true,
}

const history: ConversationHistory = {
  key: KEY,
  messages: [],
  phase: 'running',
  held: 0,
  background: 0,
  accountId: null,
  createdFiles: [],
  approvals: [card],
  todos: [],
}

let browser: Browser
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findBrowser(), chromiumSandbox: false })
})
afterAll(() => browser?.close())

test('the person types what the browser has not filled in, and the card says why it could not be kept', async () => {
  const saved: unknown[] = []
  const page = await openApplication(browser, {
    engine: (method, params) => {
      if (method === 'project.list') return { projects: [] }
      if (method === 'vault.requestFilled') return { fields: [], from: {} }
      if (method !== 'vault.answerRequest') return history
      saved.push(params)
      throw new Error('비밀 보관함이 열려 있지 않아요')
    },
  })
  page.setDefaultTimeout(10_000)
  const asked = page.getByRole('region', { name: '승인 요청 · 값을 넣어 줄래요?' })
  const save = asked.getByRole('button', { name: '보관함에 저장' })
  await asked.getByLabel('ID', { exact: true }).fill('me')
  expect(await save.isDisabled()).toBe(true)

  const filled: EngineEvent = {
    type: 'vault.requestFilled',
    id: 'card',
    fields: ['KEY'],
    from: { KEY: 'https://dev.kakao.test:8443' },
  }
  await page.evaluate(`tell(${JSON.stringify(filled)})`)
  await asked.getByPlaceholder('dev.kakao.test:8443에서 채웠어요').waitFor()
  expect(await save.isEnabled()).toBe(true)
  await page.keyboard.press('Enter')
  await asked.getByText('비밀 보관함이 열려 있지 않아요').waitFor()
  expect(saved).toEqual([{ id: 'card', values: { ID: 'me' } }])
  expect(await asked.getByLabel('ID', { exact: true }).inputValue()).toBe('me')
  await page.close()
})
