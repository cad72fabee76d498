// Large sheets in the started application: the longest frame while scrolling, and the wait for an edit's result.
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { StartedApplication } from '../test/support/started-application'
import { VirtualScreen } from '../test/support/virtual-screen'

/**
 * Writes a sheet as a JSON file below the home folder of a running application and waits until the
 * page shows it as a grid. Both measurements use the same page and the same file, so a later sheet
 * replaces the earlier one. A script in the page does the timing, which keeps the way between this
 * process and the browser out of the result.
 */
const LETTERS = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ']
const ROWS = Array.from({ length: 2000 }, (_, n) => n + 1)

const home = realpathSync(mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-')))
const screen = await VirtualScreen.open()
const application = new StartedApplication(home, {
  HOME: home,
  DISPLAY: screen.display,
  PATH: process.env.PATH,
})
process.on('exit', () => {
  application.killAll()
  screen.close()
  rmSync(home, { recursive: true, force: true, maxRetries: 3 })
})
const page = await application.page()
await page.setViewportSize({ width: 1920, height: 1080 })
await page.getByRole('tab', { name: '시트', exact: true }).click()
await page.getByText('아직 시트가 없어요.').waitFor()

const showSheet = async (title: string, cells: [string, unknown][]) => {
  const folder = path.join(home, 'pelmoria/.pelmoria/sheets')
  mkdirSync(folder, { recursive: true })
  const tabs = [{ name: title, cells: Object.fromEntries(cells) }]
  writeFileSync(path.join(folder, 'large.json'), JSON.stringify({ title, tabs }))
  // The title tells this sheet from the one before, as both are written to large.json.
  await page.getByRole('grid', { name: title }).waitFor()
  await pause(1000)
}

/** Scrolls down as fast as a quick wheel, and to the right. */
const LONGEST_FRAME = `new Promise((resolve) => {
  const grid = document.querySelector('[role="grid"]')
  let count = 0, last, longest = 0
  requestAnimationFrame(function frame(now) {
    longest = Math.max(longest, now - (last ?? now))
    last = now
    grid.scrollTo(count * 8, count * 120)
    if (++count < 450) requestAnimationFrame(frame)
    else resolve(longest)
  })
})`

/** The time from the next key press to the frame in which B1 has changed. */
const WATCH_EDIT = `void (globalThis.editShown = new Promise((resolve) => {
  let start
  addEventListener('keydown', () => (start = performance.now()), { capture: true, once: true })
  new MutationObserver(() => requestAnimationFrame(() => resolve(performance.now() - start)))
    .observe(document.querySelector('[data-cell="B1"]'), { subtree: true, childList: true, characterData: true })
}))`

export default {
  'an edit among 10,000 formulas, until it shows': {
    aim: 100,
    run: async () => {
      // Every formula depends on A1, and column C adds up B row by row, so one edit runs through a
      // chain of 2000 cells. With 2 in A1, C1 is 2, C2 is 6 and C3 is 12. In the first row C would
      // refer to itself, which the replacement turns into =B1.
      const formulas = ROWS.flatMap((row): [string, string][] => [
        [`B${row}`, `=$A$1*${row}`],
        [`C${row}`, `=B${row}+C${Math.max(1, row - 1)}`.replace(/^=B1\+C1$/, '=B1')],
        [`D${row}`, `=IF(C${row}>100,"많음","적음")`],
        [`E${row}`, `=ROUND(C${row}/3,1)`],
        [`F${row}`, `=SUM(B${row}:E${row})`],
      ])
      await showSheet('수식', [['A1', 1], ...formulas])
      const times: number[] = []
      // Starts at 2 because A1 already holds 1. B1 has to change each time, or editShown would
      // never settle.
      for (let value = 2; value < 9; value++) {
        await page.locator('[data-cell="A1"]').click()
        await page.keyboard.type(String(value))
        // Set after the digit is typed, so that Enter is the key that starts the clock.
        await page.evaluate(WATCH_EDIT)
        await page.keyboard.press('Enter')
        times.push(await page.evaluate<number>('editShown'))
        await pause(500)
      }
      // The fourth of seven sorted times is the median.
      return times.sort((a, b) => a - b)[3]
    },
  },
  'the longest frame while a sheet of 52 columns and 2000 rows scrolls': {
    aim: 50,
    run: async () => {
      // As many cells as the file may hold, and the last cell of the sheet.
      const cells = ROWS.flatMap((row) =>
        LETTERS.map((col, n): [string, number] => [col + row, row * (n + 1)]),
      )
      // 26 columns of 2000 rows make 52,000 cells, and the lone one in AZ, the 52nd column,
      // extends the sheet to its full width.
      await showSheet('큰 표', [...cells, ['AZ2000', 1]])
      return page.evaluate<number>(LONGEST_FRAME)
    },
  },
}

export const close = async () => {
  await application.end('SIGTERM')
}
