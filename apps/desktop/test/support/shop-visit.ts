import { mkdirSync, symlinkSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { EngineClient, ProviderId } from '@pelmoria/contract'
import { codexProgram } from '@pelmoria/engine/testing/codex-program'
import { tempFolderOutsideGit } from '@pelmoria/engine/testing/temp-db'
import { claudeProgram } from '@pelmoria/stand-ins/claude-program'
import { keychainIn } from '@pelmoria/stand-ins/keychain'
import { type Piece, startModelServer } from '@pelmoria/stand-ins/model'
import { type browserCall, SHOP_LOGIN, startShop } from '@pelmoria/stand-ins/shop'
import type { CDPSession, Page } from 'playwright-core'
import { onTestFinished, vi } from 'vitest'
import { StartedApplication } from './started-application'
import { VirtualScreen } from './virtual-screen'

type Step = ReturnType<typeof browserCall>

/**
 * The started application in mode "ask", with the shop's login in the vault as "shop" and an open conversation with a
 * real agent program.
 */
export const startShopVisit = async (
  provider: Extract<ProviderId, 'claude' | 'codex'>,
  { emptyVault = false } = {},
) => {
  const folder = tempFolderOutsideGit()
  const [project, programs] = [path.join(folder, '빵집'), path.join(folder, 'programs')]
  for (const made of [project, programs]) mkdirSync(made)
  symlinkSync(codexProgram(), path.join(programs, 'codex'))
  const [shop, screen] = await Promise.all([startShop(), VirtualScreen.open()])

  let turn = { number: 0, steps: [] as Step[], results: [] as string[] }
  const model = await startModelServer(({ text, results: all }): Piece => {
    if (!text.includes(`일 ${turn.number}번`)) return '네.'
    // Codex finds the tools by a search, and calls them by names that the gateway has given them.
    if (provider === 'codex' && all.length === 0)
      return { tool: 'tool_search', input: { query: 'browser', limit: 20 } }
    // Claude appends its own advice to an error. Remove it.
    turn.results = all
      .slice(provider === 'codex' ? 1 : 0)
      .map((result) => result.replace(/\n\nThis tool's input.*/s, ''))
    const call = turn.steps[turn.results.length]?.(turn)
    if (!call || provider === 'claude') return call ?? `${turn.number}번 끝`
    const server = /mcp__pelmoria_browser_\w{6}/.exec(JSON.stringify(model.codexRequests.at(-1)))?.[0]
    return { ...call, tool: call.tool.replace(/.*__/, `${server}.`) }
  })

  const application = new StartedApplication(folder, {
    ...process.env,
    ...model.codexEnv(folder),
    ...model.claudeEnv(folder),
    ...(await keychainIn(path.join(folder, 'keychain'))),
    ...shop.env,
    DISPLAY: screen.display,
    WAYLAND_DISPLAY: undefined,
    DBUS_SESSION_BUS_ADDRESS: undefined,
    PATH: [programs, path.dirname(claudeProgram()), process.env.PATH].join(path.delimiter),
  })
  onTestFinished(async () => {
    // End normally first, since a killed browser still writes into the folder while it is being removed.
    await Promise.race([application.end('SIGTERM'), pause(8000, undefined, { ref: false })])
    application.killAll()
    screen.close()
    await Promise.all([model.close(), shop.close()])
  })
  const page = await application.page()
  page.setDefaultTimeout(60_000)
  // Without a listener Playwright would answer the questions of a tab in its own window.
  page.context().on('dialog', () => {})
  const messageBox = page.getByRole('textbox', { name: '메시지 입력' })
  await messageBox.waitFor()
  const call = ((method, params) =>
    page.evaluate(`pelmoria.call('${method}', ${JSON.stringify(params)})`)) as EngineClient['call']

  const fields = Object.entries(SHOP_LOGIN).map(([name, value]) => ({ name, type: 'text' as const, value }))
  if (!emptyVault)
    await call('vault.put', { secret: { name: 'shop', kind: 'login', origins: [shop.url], fields } })
  await call('approval.setMode', { mode: 'ask' })
  const projectId = (await call('project.add', { dir: project })).project.id
  await call('project.star', { projectId, starred: true })
  await call('project.urgent', { projectId, urgent: true })
  const { key } = (await call('session.create', { projectId })).session
  await call('session.rename', { key, title: '장보기' })
  await call('session.setProvider', { key, provider })
  for (const name of [/^빵집/, /^장보기/])
    await page.getByRole('navigation').getByRole('button', { name }).first().click()
  await page
    .getByRole('region', { name: /빵집|장보기/ })
    .first()
    .waitFor()

  /** The titles of the cards that the person approved. */
  const cards: string[] = []
  const card = page.getByRole('region', { name: /^승인 요청/ })
  const approve = card.getByRole('button', { name: /^(올리기|채우기)$/ })

  /** Makes the agent take these steps in one turn, and approves its cards. Returns the results of the tools. */
  const work = async (...steps: Step[]): Promise<string[]> => {
    turn = { number: turn.number + 1, steps, results: [] }
    await call('session.send', { key, text: `일 ${turn.number}번` })
    const end = page.getByText(`${turn.number}번 끝`, { exact: true }).first()
    for (;;) {
      await end.or(approve).first().waitFor({ timeout: 90_000 })
      if (await end.isVisible()) return turn.results
      const button = await approve.elementHandle()
      cards.push(
        String(
          await card
            .filter({ has: approve.page().getByRole('button') })
            .last()
            .getAttribute('aria-label'),
        ),
      )
      await button?.click()
      await button?.waitForElementState('hidden')
    }
  }

  return {
    application,
    page,
    screen,
    shop,
    model,
    messageBox,
    call,
    cards,
    work,
    tab: () => openTab(page, screen, shop.url),
  }
}

type Point = { x: number; y: number }

/** Screen coordinates of the upper left corner of the window's page. */
const WINDOW_CORNER_JS = `({
  x: screenX + (outerWidth - innerWidth) / 2,
  y: screenY + outerHeight - innerHeight - (outerWidth - innerWidth) / 2,
})`

/** Screen coordinates of the view's upper left corner; false until the view lies at its place in the rail. */
const VIEW_CORNER_JS = `{
  const [view, place] = ['controlledframe', '[data-page-anchor]'].map((selector) =>
    document.querySelector(selector).getBoundingClientRect())
  const { x, y } = ${WINDOW_CORNER_JS};
  Math.hypot(view.x - place.x, view.y - place.y) < 2 && { x: x + view.x, y: y + view.y }
}`

/** Connects the test to the tab that shows the site, through the debugging protocol. */
const openTab = async (page: Page, screen: VirtualScreen, site: string) => {
  const browser = (await page.context().browser()?.newBrowserCDPSession()) as CDPSession
  const { targetInfos } = await browser.send('Target.getTargets')
  const targetId = targetInfos.find(({ url }) => url.startsWith(site))?.targetId ?? ''
  const { sessionId } = await browser.send('Target.attachToTarget', { targetId })
  const send = (method: string, params = {}) =>
    browser.send('Target.sendMessageToTarget', {
      sessionId,
      message: JSON.stringify({ id: 1, method, params }),
    })
  const ownWindow = page.getByRole('button', { name: '그 창으로 가기' })
  let moves = 0
  const tab = {
    crash: () => send('Page.crash'),
    async run<T>(expression: string): Promise<T> {
      const answer = new Promise<{ message: string }>((resolve) =>
        browser.once('Target.receivedMessageFromTarget', resolve),
      )
      await send('Runtime.evaluate', { expression, returnByValue: true, awaitPromise: true })
      return JSON.parse((await answer).message).result.result.value
    },
    /**
     * Clicks with the real pointer, just inside the element's upper right corner. A view follows the rail's layout with
     * a delay, and gets pointer events only once it is drawn there. So this waits until the page receives one.
     */
    async click(selector: string): Promise<void> {
      await tab.run(`onpointermove = ({ clientX: x, clientY: y }) => (globalThis.pointerAt = { x, y })`)
      await vi.waitUntil(async () => {
        const corner = (await ownWindow.isVisible())
          ? await ownWindow.click().then(() => tab.run<Point>(WINDOW_CORNER_JS))
          : await page.evaluate<Point | false>(VIEW_CORNER_JS)
        if (!corner) return false
        const { right, top } = await tab.run<DOMRect>(
          `globalThis.pointerAt = null, document.querySelector('${selector}').getBoundingClientRect().toJSON()`,
        )
        const [x, y] = [right - 8 - (moves++ % 2), top + 8] // The pointer must move, or the page gets no event.
        screen.movePointer(corner.x + x, corner.y + y)
        const felt = await tab.run<Point | null>(
          'new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn, 100))).then(() => pointerAt)',
        )
        return felt !== null && Math.hypot(felt.x - x, felt.y - y) < 4
      }, 30_000)
      screen.clickHere()
    },
  }
  return tab
}
