// What an agent has others do, in the application's page.
import type { SessionView, SubagentView } from '@pelmoria/contract'
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { findBrowser } from '../../../scripts/find-browser.mjs'
import { openApplication } from '../../../scripts/testing/application-page'
import { sessionView } from '../../../scripts/testing/session-view'

let browser: Browser
let page: Page

beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findBrowser(), chromiumSandbox: false })
})
afterAll(() => browser?.close())
afterEach(() => page?.close())

test('a sub-agent is opened from its conversation, read while it works, and told something through it', async () => {
  const subagent = (id: string, title: string, status: SubagentView['status'], agentType = null) => ({
    id,
    title,
    status,
    agentType,
    startedAt: 1,
  })
  const helper = subagent('a4', '', 'running')
  const session: SessionView = sessionView({
    subagents: [subagent('a1', '사진 찾기', 'failed'), subagent('a2', '가격 비교', 'running'), helper],
  })
  const message = (id: string, role: string, text: string) => ({ id, role, text, ts: 1 })
  const sent: object[] = []
  const answers: Record<string, (params: object) => object> = {
    'project.list': () => ({
      projects: [{ id: 'shop', name: '가게', dir: '/가게', starred: true, urgent: true }],
    }),
    'session.list': () => ({ sessions: [session] }),
    'session.threads': () => ({ threads: [] }),
    'session.subagent': () => ({
      subagent: { ...helper, title: '메뉴 정리' },
      messages: [message('p', 'user', '메뉴를 정리해 줘'), message('1', 'assistant', '보는 중이에요')],
    }),
    'session.send': (params) => {
      sent.push(params)
      return { messageId: 'm', files: 0 }
    },
  }
  const history = {
    messages: [message('u', 'user', ' 새  메뉴판\n만들기 ')],
    approvals: [],
    todos: [],
    createdFiles: [],
    phase: 'idle',
    held: 0,
  }
  page = await openApplication(browser, {
    engine: (method, params) => answers[method]?.(params) ?? history,
  })
  page.setDefaultTimeout(10_000)
  await page.getByRole('button', { name: '가게', exact: true }).click()
  await page.getByRole('button', { name: '메뉴', exact: true }).click()
  await page.getByRole('tab', { name: '백그라운드' }).click()
  const tab = page.getByRole('region', { name: '백그라운드' })
  await tab.getByRole('button', { name: '완료 1' }).click()
  expect(await tab.getByRole('listitem').allTextContents()).toEqual(['a4', '가격 비교', '사진 찾기실패'])

  await tab.getByRole('button', { name: '진행 중 a4' }).click()
  const screen = page.getByRole('region', { name: '메뉴 정리' })
  await screen.getByText('보는 중이에요').waitFor()
  await screen.getByText('하위 작업 중').waitFor()
  await page.keyboard.type('가격도 적어 줘')
  await page.keyboard.press('Enter')
  await screen.getByText('"새 메뉴판 만들기" 대화로 보냈어요').waitFor()
  expect(sent).toEqual([
    { key: 's1', text: '가격도 적어 줘', now: true, subagent: { id: 'a4', title: '메뉴 정리' } },
  ])

  await screen.getByRole('button', { name: '대화로 돌아가기' }).click()
  await page.getByRole('region', { name: '가게', exact: true }).waitFor()
})
