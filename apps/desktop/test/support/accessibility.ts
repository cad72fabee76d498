// Checks every screen of the built pages with axe-core, in both themes, and in a wide and a narrow window.
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { AxeResults } from 'axe-core'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { ApplicationPage } from './application-page'
import { SCREENS } from './screens'

/** The minified script, since every page compiles it anew. */
const AXE = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

const LOOKS = [
  { colorScheme: 'light', width: 1280 },
  { colorScheme: 'dark', width: 1280 },
  { colorScheme: 'light', width: 508 },
] as const

/** Colours are checked only after their transitions have ended. Endless animations do not count. */
const AT_REST = `document.getAnimations().every((one) =>
  one.playState !== 'running' || one.effect.getTiming().iterations === Infinity)`

/** Switches off the rules whose findings are at most moderate, since only serious ones are reported. */
const MILD_RULES = `Object.fromEntries(axe._audit.rules
  .filter(({ impact }) => impact === 'minor' || impact === 'moderate')
  .map(({ id }) => [id, { enabled: false }]))`

/** Frames are left out, since their content is an agent's work. */
const RUN = `axe.run({ iframes: false, preload: false, resultTypes: ['violations'], rules: ${MILD_RULES} })`

const seriousFindings = async (page: Page): Promise<string[]> => {
  await expect.poll(() => page.evaluate(AT_REST)).toBe(true)
  const { violations } = await page.evaluate<AxeResults>(RUN)
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ html, failureSummary }) => `${id}: ${html}\n${failureSummary}`))
}

/**
 * Checks every `files`th screen, so that several test files can share the work. A single one would take longer than all
 * other tests.
 */
export const checkScreens = (file: number, files: number) => {
  // Without a graphics card, endless animations would use up the processor time that axe needs.
  const app = new ApplicationPage({ reducedMotion: 'reduce' })
  const screens = Object.entries(SCREENS).filter((_, at) => at % files === file - 1)

  test.each(screens)('nothing serious is found in %s', async (_name, open) => {
    const page = await open(app)
    await page.evaluate(AXE)
    for (const { colorScheme, width } of LOOKS) {
      await page.setViewportSize({ width, height: 900 })
      await page.emulateMedia({ colorScheme })
      await page
        .locator(colorScheme === 'dark' ? 'html[data-theme]' : 'html:not([data-theme])')
        .waitFor({ state: 'attached' })
      expect.soft(await seriousFindings(page), `${colorScheme}, ${width} wide`).toEqual([])
    }
  })
}
