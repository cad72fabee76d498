// The sidebar in the application's page, with an engine that keeps projects and conversations in memory.
import type { EngineEvent, SessionView } from '@pelmoria/contract'
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { findBrowser } from '../../../scripts/find-browser.mjs'
import { openApplication } from '../../../scripts/testing/application-page'
import { sessionView } from '../../../scripts/testing/session-view'

let browser: Browser
let page: Page
let calls: [method: string, params: object][]
let refuses = ''

beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findBrowser(), chromiumSandbox: false })
})
afterAll(() => browser?.close())
afterEach(() => page?.close())

const project = (id: string, name: string, fields = {}) => ({ id, name, dir: `/${name}`, ...fields })
const session = (key: string, title: string, fields: Partial<SessionView> = {}) =>
  sessionView({ key, title, ...fields })

const open = async (projects: ReturnType<typeof project>[], sessions: ReturnType<typeof session>[] = []) => {
  calls = []
  refuses = ''
  const answers: Record<string, () => object> = {
    'project.list': () => ({ projects }),
    'project.add': () => {
      projects.push(project('new', '결혼식', { starred: false, urgent: false }))
      tell({ type: 'project.changed' })
      return { project: projects.at(-1) }
    },
    'session.list': () => ({ sessions }),
    'session.subagent': () => ({ subagent: sessions[0]?.subagents[0] ?? {}, messages: [] }),
    'session.create': () => ({ session: session('fresh', '새 대화') }),
  }
  page = await openApplication(browser, {
    engine: (method, params) => {
      calls.push([method, params])
      if (method === refuses) throw new Error('지금은 할 수 없어요')
      const empty = { messages: [], approvals: [], todos: [], createdFiles: [], phase: 'idle', held: 0 }
      return answers[method]?.() ?? empty
    },
    shell: () => '/결혼식',
  })
}

const tell = (event: EngineEvent) => page.evaluate(`tell(${JSON.stringify(event)})`)
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const chat = (name: string) => page.getByRole('region', { name, exact: true })
const changes = () => calls.filter(([method]) => !/list|history/.test(method))

test('the first folder becomes a project with a conversation, unless the engine refuses it', async () => {
  await open([])
  expect(await page.locator(':focus').getAttribute('placeholder')).toBe('타모에게 시킬 일을 적어요')
  refuses = 'project.add'
  await button('폴더 열기').click()
  await page.getByRole('alert').filter({ hasText: '지금은 할 수 없어요' }).waitFor()
  expect(await chat('타모').isVisible()).toBe(true)

  refuses = ''
  await button('폴더 열기').click()
  await chat('결혼식').waitFor()
  expect(changes().slice(-2)).toEqual([
    ['project.add', { dir: '/결혼식' }],
    ['session.create', { projectId: 'new' }],
  ])
  // It belongs to a folded group, and a new person would look for it in vain.
  await button(/^타모/).click()
  await chat('타모').waitFor()
  expect(await button('결혼식').isVisible()).toBe(true)
})

test('a conversation goes only after a yes, and the assistant takes its place on screen', async () => {
  const projects = [project('shop', '가게', { starred: true, urgent: true })]
  await open(projects, [session('s1', '메뉴', { phase: 'running' })])
  await button('가게').press('Enter')
  await button('메뉴 일하는 중').press('Enter')
  await chat('가게').waitFor()

  const dialog = page.getByRole('dialog', { name: /"메뉴" 대화를 지울까요\?.* · 하던 일도 멈춰요$/ })
  await button('대화 삭제: 메뉴').press('Enter')
  await dialog.getByRole('button', { name: '취소' }).click()
  expect(changes()).toEqual([])

  await button('대화 삭제: 메뉴').press('Enter')
  await dialog.getByRole('button', { name: '지우기' }).click()
  await chat('타모').waitFor()
  expect(changes()).toEqual([['session.remove', { key: 's1' }]])
})

test('a project dropped on another quadrant changes in importance first, then in urgency', async () => {
  await open([project('shop', '가게', { starred: true, urgent: true })])
  const drop = () => button('가게').dragTo(button('나중에 0'))
  refuses = 'project.star'
  await drop()
  await page.getByRole('alert').waitFor()
  expect(changes()).toEqual([['project.star', { projectId: 'shop', starred: false }]])

  refuses = ''
  await drop()
  await expect.poll(() => changes().at(-1)).toEqual(['project.urgent', { projectId: 'shop', urgent: false }])
})

test('the chosen view of the projects is there again after a new start of the page', async () => {
  await open([project('shop', '가게', { starred: false, urgent: false })])
  const pressed = () => page.locator('[aria-pressed="true"]').first().textContent()
  expect(await pressed()).toBe('중요도')
  await button('프로젝트').click()
  await page.reload()
  expect(await pressed()).toBe('프로젝트')
  await button('가게').waitFor()
})

test('sub-agents at work stand below their conversation and can be folded away, and so can what was archived', async () => {
  const agent = (id: string, title: string, status: 'running' | 'done') =>
    ({ id, title, status, agentType: null, startedAt: 1 }) as const
  const subagents = [agent('a1', '가격 조사', 'running'), agent('a2', '사진 고르기', 'done')]
  await open(
    [project('shop', '가게', { starred: true, urgent: true })],
    [session('s1', '메뉴', { subagents }), session('s2', '간판', { archivedAt: 5 })],
  )
  await button('가게').click()
  const rows = page.getByRole('list', { name: '메뉴의 하위 작업' }).getByRole('button')
  await expect.poll(() => rows.allTextContents()).toEqual(['가격 조사'])
  await button('메뉴의 하위 작업 접기').click()
  expect(await rows.count()).toBe(0)
  await page.reload()
  await button('가게').click()
  await button('메뉴 하위 1 하위 작업 중').click()
  await chat('가게').waitFor()

  // The conversation on screen tells of all its sub-agents, and one of them on screen unfolds them.
  await button('메뉴의 하위 작업 펼치기').click()
  await button('사진 고르기').click()
  await button('대화로 돌아가기').waitFor()
  expect(await rows.count()).toBe(2)

  expect(await button('간판').count()).toBe(0)
  await button('보관한 대화 1개').click()
  await button('간판').click()
  await chat('가게').waitFor()
})

test('the folded sidebar stays folded over a new start, and a project unfolds it', async () => {
  await open([project('shop', '가게', { starred: false, urgent: false })], [session('s1', '메뉴')])
  await button('사이드바 접기').click()
  await button('사이드바 펼치기').waitFor()
  await page.reload()
  await button('가게').click()
  await button('메뉴').waitFor()
  await button('사이드바 접기').waitFor()
})

test('a window that the application did not open says how to start it', async () => {
  page = await openApplication(browser)
  await page.getByText('npm start').waitFor()
})
