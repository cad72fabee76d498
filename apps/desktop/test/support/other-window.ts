import type { Page } from 'playwright-core'

/** As when another window has the focus for a while: the field that loses and gets it stays the active element. */
export const visitOtherWindow = (page: Page): Promise<void> =>
  page.locator(':focus').evaluate((field) => {
    for (const type of ['focusout', 'focusin']) field.dispatchEvent(new FocusEvent(type, { bubbles: true }))
  })
