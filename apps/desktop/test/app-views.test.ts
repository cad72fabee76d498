// The views that tool servers bring along, each run by a page of its own in the chat.
import type { AppCard, AppView } from '@pelmoria/contract'
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { findBrowser } from '../../../scripts/find-browser.mjs'
import { openApplication } from '../../../scripts/testing/application-page'

let browser: Browser
let page: Page
let calls: [method: string, params: object][]

beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findBrowser(), chromiumSandbox: false })
})
afterAll(() => browser?.close())
afterEach(() => page?.close())

const app: AppCard = {
  server: 'shop',
  tool: 'basket',
  resourceUri: 'ui://shop/basket',
  title: 'shop · basket',
  input: { day: 'today' },
  result: { content: [{ type: 'text', text: 'pear' }] },
}

/** How a view talks to the chat. */
const TALK = `
  let asked = 0
  const tell = (message) => parent.postMessage({ jsonrpc: '2.0', ...message }, '*')
  const ask = (method, params) => new Promise((resolve) => {
    const id = ++asked
    addEventListener('message', ({ data }) => data.id === id && resolve(data.result ?? data.error))
    tell({ id, method, params })
  })
`

/** Opens the conversation with the card, and gives the page of its view. */
const open = async (html: string, csp: Partial<AppView['csp']> = {}) => {
  calls = []
  const message = { id: 'card', role: 'assistant', text: app.title, ts: 1, meta: { kind: 'app', app } }
  const history = { messages: [message], approvals: [], todos: [], createdFiles: [], phase: 'idle', held: 0 }
  const none = { connectDomains: [], resourceDomains: [], frameDomains: [], baseUriDomains: [] }
  const answers: Record<string, object> = {
    'project.list': { projects: [] },
    'app.resource': { uri: app.resourceUri, html, csp: { ...none, ...csp }, prefersBorder: true },
    'app.call': { result: { content: [{ type: 'text', text: 'put' }] } },
  }
  page = await openApplication(browser, {
    engine: (method, params) => {
      if (method.startsWith('app.')) calls.push([method, params])
      return answers[method] ?? { key: 'zun:pc', ...history }
    },
  })
  page.setDefaultTimeout(10_000)
  return page.getByTitle(`앱 화면: ${app.title}`).contentFrame()
}

const button = (name: string) => page.getByRole('button', { name, exact: true })
const height = () => page.locator('iframe').evaluate(({ clientHeight }) => clientHeight)

test('a view shows the result, calls tools of its server and takes the room that it needs', async () => {
  const view =
    await open(`\uFEFF<!DOCTYPE html><title>Basket</title><p></p><button>put</button><script>${TALK}
    const show = (value) => document.querySelector('p').append(JSON.stringify(value))
    addEventListener('message', ({ data }) => data.method?.includes('tool-') && show(data.params))
    document.querySelector('button').onclick = async () => {
      show(await ask('tools/call', { name: 'put', arguments: { fruit: 'fig' } }))
      ask('ui/message', { content: [{ type: 'text', text: '배로 할게' }] })
    }
    ask('ui/initialize').then(({ hostContext: { theme, toolInfo, displayMode } }) => {
      show([theme, toolInfo.tool.name, displayMode])
      tell({ method: 'ui/notifications/initialized' })
      tell({ method: 'ui/notifications/size-changed', params: { height: 200 } })
    })
  </script>`)
  const shown = ['["light","basket","inline"]', '{"arguments":{"day":"today"}}', JSON.stringify(app.result)]
  await expect.poll(() => view.locator('p').textContent()).toBe(shown.join(''))
  await expect.poll(height).toBe(200)

  await view.getByRole('button').click()
  await expect.poll(() => page.locator('#composer').inputValue()).toBe('배로 할게')
  expect(await view.locator('p').textContent()).toMatch(/"put"}]}$/)
  const place = { sessionKey: 'zun:pc', server: 'shop' }
  expect(calls).toEqual([
    ['app.resource', { ...place, uri: app.resourceUri }],
    ['app.call', { ...place, tool: 'put', arguments: { fruit: 'fig' } }],
  ])

  // It stays the same page when it grows over the whole window and comes back.
  await button('크게 보기').click()
  await expect.poll(height).toBeGreaterThan(500)
  await page.keyboard.press('Escape')
  await button('크게 보기').waitFor()
  expect([await height(), await view.locator('p').textContent()]).toEqual([
    200,
    expect.stringMatching(/put"}]}$/),
  ])
})

test('a view reaches only the places that its server names, and is closed when it goes elsewhere', async () => {
  const view = await open(
    `<button>go</button><script>document.querySelector('button').onclick = async () => {
      const reach = (address) => fetch(address).then(() => 'yes', () => 'no')
      const answers = [await reach('https://shop.example/a'), await reach('https://other.example/b')]
      document.body.append([...answers, typeof RTCPeerConnection].join())
      document.querySelector('button').onclick = () => { location.href = 'https://shop.example/c' }
    }</script>`,
    { connectDomains: ['https://shop.example'] },
  )
  await page.route(/^https:/, (route) => route.fulfill({ headers: { 'access-control-allow-origin': '*' } }))
  await view.getByRole('button').click()
  await view.getByText('yes,no,undefined').waitFor()

  await view.getByRole('button').click()
  await page.getByText('앱 화면이 다른 페이지로 옮겨 가서 닫았어요').waitFor()
  await button('다시 불러오기').click()
  await view.getByRole('button').waitFor()
})
