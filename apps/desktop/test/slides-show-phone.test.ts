// What another PC's screen does with a deck on its own: the show controlled by touch, and the HTML export.
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { openSlidesSheet, withDecks } from './support/slides-page'

const app = new ApplicationPage()

test('a phone downloads the player, and presents by taps and swipes', async () => {
  const { answers, deck } = await withDecks(app)
  const page = await openSlidesSheet(app, answers)
  await app.button(`${deck.title} 열기`).click()
  await app.button('덱 메뉴').click()
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('menuitem', { name: 'HTML로 내보내기' }).click(),
  ])
  expect(download.suggestedFilename()).toBe('q3-report.html')
  const player = readFileSync(await download.path(), 'utf8')
  expect([player.match(/<iframe /g)?.length, player.includes('data:image/png;base64,')]).toEqual([6, true])

  await app.button('발표').click()
  const shows = (name: string) => page.getByRole('dialog', { name }).waitFor()
  await shows('01.html')
  await page.mouse.move(300, 400)
  await page.mouse.down()
  await page.mouse.move(220, 400)
  await page.mouse.up()
  await shows('02.html')
  await page.mouse.click(20, 400)
  await shows('01.html')

  await app.button('발표 끝내기').waitFor({ state: 'detached' })
  await page.keyboard.press('p')
  await page.getByRole('region', { name: '발표자 메모' }).getByText(String(deck.slides[0]?.notes)).waitFor()
  // Waits inside the page, since the bar is shown for only three seconds.
  const barShown = page.waitForFunction(`document.querySelector('[aria-label="발표 끝내기"]') !== null`)
  await Promise.all([barShown, page.mouse.click(200, 10)])
})
