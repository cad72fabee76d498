// The office with 60 busy seats: its longest frame, and the frames that it requests while it is hidden.
import { mkdtempSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { FRAME_REQUESTS, startInTeam } from '../test/support/team-application'

/**
 * Starts one application whose team has five people with twelve busy sessions each, and lets all
 * three measurements share its page. Each of them goes through openOffice first, since an earlier
 * one may have left the page on another screen. What follows is a script evaluated in the page or
 * a counter read through a DevTools session.
 */
const SEATS = 60
/** Longer than the 10 seconds between two polls of the team. */
const WATCH_MS = 11_000

const folder = realpathSync(mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-')))
/**
 * SEATS has to stay a multiple of the five names, because Array.from drops the fraction of a
 * length: 62 seats would give only 12 sessions each.
 */
const peers = ['가은', '민지', '준호', '하늘', '서준'].map((person) => ({
  person,
  machine: 'pc',
  sessions: Array.from({ length: SEATS / 5 }, (_, i) => ({
    name: `s${i}`,
    repo: `repo-${i % 2}`,
    status: 'busy',
  })),
}))
const started = await startInTeam(folder, { team: '빵집', person: '나', peers })
process.on('exit', () => {
  started.application.killAll()
  started.screen.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
})

const page = await started.application.page()
await page.setViewportSize({ width: 1920, height: 1400 })
const openOffice = async () => {
  await page.getByRole('button', { name: '오피스', exact: true }).click()
  await page
    .getByRole('button', { name: '비공개 대화 · 일하는 중' })
    .nth(SEATS - 1)
    .waitFor()
  await pause(2000)
}

/**
 * The first frame is compared with itself and counts 0. Frames at 100, 116 and 150 ms give 0, 16
 * and 34, so the longest is 34.
 */
const LONGEST_FRAME = `new Promise((resolve) => {
  let first, last, longest = 0
  requestAnimationFrame(function frame(now) {
    first ??= now
    longest = Math.max(longest, now - (last ?? now))
    last = now
    if (now - first < ${WATCH_MS}) requestAnimationFrame(frame)
    else resolve(longest)
  })
})`

export default {
  'the longest frame of an office with 60 seats at work': {
    aim: 20,
    run: async () => {
      await openOffice()
      return page.evaluate<number>(LONGEST_FRAME)
    },
  },
  "the page's own work for a second of that office": {
    unit: 'ms of processor time',
    aim: 100,
    run: async () => {
      await openOffice()
      const devtools = await page.context().newCDPSession(page)
      await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
      await pause(5000)
      const { metrics } = await devtools.send('Performance.getMetrics')
      // TaskDuration is in seconds, and the 5 matches the pause above: 0.4 s gives 80 ms for each
      // second. A missing metric becomes NaN, not a 0 that would look perfect.
      return ((metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN) * 1000) / 5
    },
  },
  'the office once another screen is shown': {
    aim: 1,
    unit: 'frames asked for',
    run: async () => {
      await openOffice()
      await page.getByRole('button', { name: /타모 책상/ }).click()
      await page.getByRole('textbox', { name: '메시지 입력' }).waitFor()
      await pause(1000)
      return page.evaluate<number>(FRAME_REQUESTS)
    },
  },
}

export const close = started.close
