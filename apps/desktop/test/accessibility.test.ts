// axe-core looks at every screen of the built pages, in both themes and in a wide and a narrow window.
import axe, { type AxeResults } from 'axe-core'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { SCREENS } from './support/screens'

const app = new ApplicationPage()

const LOOKS = [
  { colorScheme: 'light', width: 1280 },
  { colorScheme: 'dark', width: 1280 },
  { colorScheme: 'light', width: 508 },
] as const

/** Colours are judged once they have stopped changing. */
const AT_REST = `document.getAnimations().every((one) =>
  one.playState !== 'running' || one.effect.getTiming().iterations === Infinity)`

/** What is inside a frame is an agent's work, not ours. */
const RUN = `axe.run({ iframes: false, preload: false, resultTypes: ['violations'] })`

const seriousFindings = async (page: Page): Promise<string[]> => {
  await expect.poll(() => page.evaluate(AT_REST)).toBe(true)
  const { violations } = await page.evaluate<AxeResults>(RUN)
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ html, failureSummary }) => `${id}: ${html}\n${failureSummary}`))
}

test.each(Object.entries(SCREENS))('nothing serious is found in %s', async (_name, open) => {
  const page = await open(app)
  await page.evaluate(axe.source)
  for (const { colorScheme, width } of LOOKS) {
    await page.setViewportSize({ width, height: 900 })
    await page.emulateMedia({ colorScheme })
    await page
      .locator(colorScheme === 'dark' ? 'html[data-theme]' : 'html:not([data-theme])')
      .waitFor({ state: 'attached' })
    expect.soft(await seriousFindings(page), `${colorScheme}, ${width} wide`).toEqual([])
  }
})
