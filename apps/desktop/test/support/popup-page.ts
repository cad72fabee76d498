import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'playwright-core'

/** The page of the approval pop-up, once the application of this main page has made its window. */
export const popupPage = async (main: Page): Promise<Page> => {
  while (!main.isClosed()) {
    const pages = main.context().pages()
    const popup = pages.find((page) => page.url().endsWith('/popup.html'))
    if (popup) return popup
    await pause(20)
  }
  throw new Error('The application has ended.')
}
