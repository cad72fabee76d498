// The started application presents a deck and exports it.
import { copyFileSync, existsSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { testWith } from '@pelmoria/engine/testing/test-with'
import type { Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import { foreignFrame, pageIn } from './support/foreign-frame'
import { openDeckToShow } from './support/slides-show'
import { APPLICATION_NEEDS } from './support/started-application'
import { SCREEN_NEEDS } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS)
const poll = <T>(read: () => T | Promise<T>) => expect.poll(read)

const CURRENT = '[data-slide][aria-hidden=false]'

const waitForSlide = async (window: Page, n: number, hiddenSteps: number) => {
  const slide = pageIn(foreignFrame(window.locator(`${CURRENT}[data-slide="${n}"]`)))
  await slide.locator('h1, h2').first().waitFor({ state: 'attached' })
  await poll(() => slide.locator('[data-pmx-hidden]').count()).toBe(hiddenSteps)
}

test('a show on two displays, an export through the save dialog, and a file that the page makes', async () => {
  const { page, button, deck, cwd, openDeck, close } = await openDeckToShow(4)
  onTestFinished(close)
  await openDeck()
  await button('발표').click()
  await page.waitForFunction('document.fullscreenElement !== null')
  await waitForSlide(page, 1, 0)
  await page.keyboard.press('ArrowRight')
  await page.getByText('단계 0 / 2').waitFor()

  const [audience] = await Promise.all([
    page.context().waitForEvent('page'),
    button('청중 화면 띄우기').click(),
  ])
  // Without a listener Playwright would answer whether the window may close. The application must.
  audience.on('dialog', () => {})
  audience.setDefaultTimeout(60_000)
  await waitForSlide(audience, 2, 2)
  await poll(() => audience.evaluate('[screenX, outerWidth, outerHeight]')).toEqual([1440, 1280, 720])
  await page.getByText(String(deck.slides[1]?.notes)).first().waitFor()

  // The AI adds a slide during the show. This audience does not see it.
  copyFileSync(path.join(deck.dir, '04.html'), path.join(deck.dir, '01b.html'))
  // A key press in either window moves both.
  await page.keyboard.press('Space')
  await waitForSlide(audience, 2, 1)
  await audience.keyboard.press('PageDown')
  await page.getByText('단계 2 / 2').waitFor()

  // The figure that both slides have glides into the third slide. The fourth slide slides in as a whole.
  const third = pageIn(foreignFrame(audience.locator('[data-slide="3"]'))).locator('[data-morph]')
  await third.evaluate((figure) => {
    Reflect.set(figure, 'animate', (_: unknown, { duration }: { duration: number }) =>
      figure.setAttribute('data-glides', String(duration)),
    )
  })
  await page.keyboard.press('ArrowRight')
  await poll(() => third.getAttribute('data-glides')).toBe('600')
  await page.keyboard.press('ArrowRight')
  await waitForSlide(audience, 4, 0)
  expect(await foreignFrame(audience.locator(CURRENT)).getAttribute('data-foreign-frame')).toBe('04.html')
  expect(await audience.locator(CURRENT).getAttribute('style')).toContain('transform 500ms')
  await page.getByText('마지막 슬라이드예요').waitFor()

  await page.waitForFunction('document.fullscreenElement === null')
  await Promise.all([audience.waitForEvent('close'), page.keyboard.press('Escape')])

  const home = path.dirname(cwd)
  await button('내보내기').click()
  await page.getByRole('menuitem', { name: 'PDF' }).click()
  await page.getByText(`저장했어요 · ${path.join(home, 'q3-report.pdf')}`).waitFor({ timeout: 90_000 })
  expect(readFileSync(path.join(home, 'q3-report.pdf'), 'latin1')).toMatch(/^%PDF-/)

  await page.evaluate(
    `Object.assign(document.createElement('a'), { href: URL.createObjectURL(new Blob(['표'])), download: '표.csv' }).click()`,
  )
  await poll(() => existsSync(path.join(home, 'Downloads', '표.csv'))).toBe(true)
})
