// A large business-card book in the started application.
import { mkdtempSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { createEngine, pcIdFor } from '@pelmoria/engine'
import { SAMPLE_CARD } from '@pelmoria/stand-ins/card-ocr'
import { StartedApplication } from '../test/support/started-application'
import { VirtualScreen } from '../test/support/virtual-screen'

const folder = realpathSync(mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-')))
const dataDir = path.join(folder, 'data')
const engine = createEngine({
  dataDir,
  pcId: pcIdFor(dataDir),
  deps: { zunDir: path.join(folder, 'assistant') },
})
await engine.call('apps.install', { id: 'cards' })
// The number makes each card unique and keeps four digits at the end of its phone number: 0 gives
// 010-2000-1000 and 4999 gives 010-2000-5999. The searches below each have a card to find: 4321 by
// its name, and 2456 by the number that ends in 3456.
for (let n = 0; n < 5000; n++) {
  await engine.call('cards.save', {
    fields: { ...SAMPLE_CARD, name: `Person ${n}`, mobile: `010-2000-${1000 + n}` },
  })
}
// The engine must have stopped before the application starts on the same folder, so that two
// engines do not work on its data at once.
await engine.stop()

const screen = await VirtualScreen.open()
const started = new StartedApplication(folder, {
  PATH: process.env.PATH,
  HOME: folder,
  DISPLAY: screen.display,
})
// Listeners of `exit` can only do synchronous work, so this kills the processes instead of waiting
// for them to end.
process.on('exit', () => {
  started.killAll()
  screen.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
})

const page = await started.page()
const tab = page.getByRole('tab', { name: '명함' })
const search = page.getByRole('searchbox', { name: '이름·회사·메일·전화로 찾기' })

/** Opens the book for one measurement. `measure` gets the time from the click to the painted list. */
const measureInBook = (measure: (openedMs: number) => Promise<number>) => async () => {
  // Must run before the click, as the listener takes the next click only. The final `0` matters:
  // without it `evaluate` would get the promise and wait for a click that has not happened yet.
  // The timeout inside the frame callback lets that frame be painted before the time is taken.
  await page.evaluate(`globalThis.opened = new Promise((resolve) => addEventListener('click', ({ timeStamp }) => {
    requestAnimationFrame(function look() {
      if (document.querySelector('ul[aria-label=명함첩] li')) setTimeout(() => resolve(performance.now() - timeStamp))
      else requestAnimationFrame(look)
    })
  }, { once: true, capture: true })); 0`)
  await tab.click()
  const figure = await measure(await page.evaluate<number>('opened'))
  // The second click closes the book again. Waiting until the search field is gone makes the next
  // measurement start from a closed book.
  await tab.click()
  await search.waitFor({ state: 'detached' })
  return figure
}

/** The longest time from a key press to the next frame. */
const longestKeyWait = async () => {
  // The focus must come first, since the next script listens on whichever element is active.
  await search.focus()
  await page.evaluate(`globalThis.longest = 0; document.activeElement.addEventListener('keydown', ({ timeStamp }) =>
    requestAnimationFrame(() => setTimeout(() => { longest = Math.max(longest, performance.now() - timeStamp) })))`)
  for (const query of ['person 4321', '010 2000 3456']) {
    await search.pressSequentially(query, { delay: 80 })
    // One Backspace for each typed character empties the field, 11 for the first query, before the
    // next query starts. These key presses count towards the longest wait too.
    for (const _ of query) await search.press('Backspace', { delay: 80 })
  }
  return page.evaluate<number>('longest')
}

export const close = () => started.end('SIGTERM')

export default {
  'a book of 5,000 business cards opens': { aim: 500, run: measureInBook(async (ms) => ms) },
  'longest wait of a key in its search': { aim: 50, run: measureInBook(longestKeyWait) },
}
