import type { Page } from 'playwright-core'

/**
 * Simulates a short visit to another window: the field loses the focus and gets it back, but stays the active element.
 */
export const visitOtherWindow = (page: Page): Promise<void> =>
  page.locator(':focus').evaluate((field) => {
    for (const type of ['focusout', 'focusin']) field.dispatchEvent(new FocusEvent(type, { bubbles: true }))
  })
