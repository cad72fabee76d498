// Panning a canvas of 40 running design frames.
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { DESIGN_DIR } from '@pelmoria/contract'
import { BAKERY_SCREENS } from '@pelmoria/stand-ins/demo'
import { foreignFrame, pageIn } from '../test/support/foreign-frame'
import { startInTeam } from '../test/support/team-application'

const FRAMES = 40

const folder = realpathSync(mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-')))
const designs = path.join(folder, 'pelmoria', DESIGN_DIR)
mkdirSync(designs, { recursive: true })
const screens = Object.values(BAKERY_SCREENS)
for (let n = 0; n < FRAMES; n++) {
  const html = screens[n % screens.length]?.replace('group=빵 예약', `group=흐름 ${n % 5}`)
  writeFileSync(path.join(designs, `${n}.html`), html ?? '')
}
const started = await startInTeam(folder, { team: '빵집', person: '나', peers: [] })
process.on('exit', () => {
  started.application.killAll()
  started.screen.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
})

const page = await started.application.page()
page.setDefaultTimeout(60_000)
await page.getByRole('tab', { name: '캔버스' }).click()
await page.getByRole('button', { name: '넓게' }).click()
for (let n = 0; n < FRAMES; n++)
  await pageIn(foreignFrame(page, `${n}.html`))
    .locator('h1')
    .waitFor()

/** Turns the wheel once in every frame, along a loop that keeps the frames in view. */
const LONGEST_PANNING_FRAME = `new Promise((resolve) => {
  const view = document.querySelector('.canvas-view')
  let count = 0, last, longest = 0
  requestAnimationFrame(function frame(now) {
    longest = Math.max(longest, now - (last ?? now))
    last = now
    const angle = count++ / 20
    view.dispatchEvent(new WheelEvent('wheel', { deltaX: -2 * Math.cos(angle), deltaY: -6 * Math.sin(angle) }))
    if (count < 250) requestAnimationFrame(frame)
    else resolve(longest)
  })
})`

export default {
  'the longest frame while a canvas of 40 frames is panned': {
    aim: 50,
    run: async () => {
      await page.getByRole('button', { name: '전체 보기' }).click()
      await pause(1000)
      return page.evaluate<number>(LONGEST_PANNING_FRAME)
    },
  },
}

export const close = started.close
