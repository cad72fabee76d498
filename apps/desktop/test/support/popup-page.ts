import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import type { VirtualScreen } from './virtual-screen'

/** Waits for the page of the approval pop-up, which belongs to the same application as `main`. */
export const popupPage = async (main: Page): Promise<Page> => {
  while (!main.isClosed()) {
    const pages = main.context().pages()
    const popup = pages.find((page) => page.url().endsWith('/popup.html'))
    if (popup) return popup
    await pause(20)
  }
  throw new Error('The application has ended.')
}

/**
 * Runs `beginTurn`, the application's first turn, and waits for its side effect: the pop-up's window is created. For a
 * moment it covers the main window like an ordinary app window, and has the focus. Real clicks are safe only
 * afterwards.
 */
export const withFirstTurn = async (main: Page, screen: VirtualScreen, beginTurn: () => Promise<unknown>) => {
  const waitForMainFocus = () =>
    expect
      .poll(async () => screen.hasFocus('pelmoria') && (await main.evaluate('document.hasFocus()')))
      .toBe(true)
  await waitForMainFocus()
  await beginTurn()
  await (await popupPage(main)).waitForLoadState()
  await expect.poll(() => screen.windowCount()).toBe(1)
  await waitForMainFocus()
}
