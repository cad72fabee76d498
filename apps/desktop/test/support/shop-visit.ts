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
import { onTestFinished } from 'vitest'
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
    // Codex finds the tools by a search, under a name that the gateway gave them.
    if (provider === 'codex' && all.length === 0)
      return { tool: 'tool_search', input: { query: 'browser', limit: 20 } }
    // Claude adds advice of its own to an error.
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
    // A browser that is killed goes on writing into the folder while that is removed.
    await Promise.race([application.end('SIGTERM'), pause(8000, undefined, { ref: false })])
    application.killAll()
    screen.close()
    await Promise.all([model.close(), shop.close()])
  })
  const page = await application.page()
  page.setDefaultTimeout(40_000)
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

  /** Has the agent take these steps in one turn, approves its cards, and gives the answers of the tools. */
  const work = async (...steps: Step[]): Promise<string[]> => {
    turn = { number: turn.number + 1, steps, results: [] }
    await call('session.send', { key, text: `일 ${turn.number}번` })
    const end = page.getByText(`${turn.number}번 끝`, { exact: true }).first()
    for (;;) {
      await end.or(approve).first().waitFor()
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

/** A door of the test's own into the tab that shows the site. */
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
  let clicks = 0
  const tab = {
    crash: () => send('Page.crash'),
    async run<T>(expression: string): Promise<T> {
      const answer = new Promise<{ message: string }>((resolve) =>
        browser.once('Target.receivedMessageFromTarget', resolve),
      )
      await send('Runtime.evaluate', { expression, returnByValue: true, awaitPromise: true })
      return JSON.parse((await answer).message).result.result.value
    },
    /** With the real pointer, just inside the element's upper right corner. */
    async click(selector: string): Promise<void> {
      const view = await page.locator('controlledframe').evaluate(async (element) => {
        // The view follows the rail's layout a moment later.
        let last: DOMRect | undefined
        while (last?.y !== element.getBoundingClientRect().y) {
          last = element.getBoundingClientRect()
          await new Promise((resolve) => setTimeout(resolve, 200))
        }
        const border = (outerWidth - innerWidth) / 2
        return { x: screenX + border + last.x, y: screenY + outerHeight - innerHeight - border + last.y }
      })
      const { right, top } = await tab.run<DOMRect>(
        `document.querySelector('${selector}').getBoundingClientRect().toJSON()`,
      )
      screen.click(view.x + right - 8 - (clicks++ % 2), view.y + top + 8) // the pointer must move, or it is waited for
    },
  }
  return tab
}
