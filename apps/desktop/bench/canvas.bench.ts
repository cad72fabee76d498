// A canvas of 40 running design frames: panning it, and the memory that it takes.
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { DESIGN_DIR } from '@pelmoria/contract'
import { BAKERY_SCREENS } from '@pelmoria/stand-ins/demo'
import { foreignFrame, pageIn } from '../test/support/foreign-frame'
import { startInTeam } from '../test/support/team-application'

const FRAMES = 40
const SETTLED_MS = 10_000
/** After this time the canvas has unloaded the designs that are out of view. */
const RESTING_MS = 45_000

/** Reads a file below `/proc`. Returns an empty text if its process has just ended. */
const readProcFile = (file: string): string => {
  try {
    return readFileSync(file, 'latin1')
  } catch {
    return ''
  }
}

const openCanvas = async (browserFlags?: string) => {
  const folder = realpathSync(mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-')))
  const designs = path.join(folder, 'pelmoria', DESIGN_DIR)
  mkdirSync(designs, { recursive: true })
  const screens = Object.values(BAKERY_SCREENS)
  for (let n = 0; n < FRAMES; n++) {
    const html = screens[n % screens.length]?.replace('group=빵 예약', `group=흐름 ${n % 5}`)
    writeFileSync(path.join(designs, `${n}.html`), html ?? '')
  }
  const { application, screen, close } = await startInTeam(
    folder,
    { team: '빵집', person: '나', peers: [] },
    {},
    { browserFlags },
  )
  process.on('exit', () => {
    application.killAll()
    screen.close()
    rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
  })

  /** Memory of all page processes in kilobytes. Memory that several of them share counts once. */
  const rendererMemory = () =>
    readdirSync('/proc')
      .filter((id) => {
        const command = readProcFile(`/proc/${id}/cmdline`)
        return command.includes('--type=renderer') && command.includes(folder)
      })
      .map((id) => Number(/^Pss:\s*(\d+)/m.exec(readProcFile(`/proc/${id}/smaps_rollup`))?.[1] ?? 0))
      .reduce((sum, kilobytes) => sum + kilobytes, 0)
  const page = await application.page()
  page.setDefaultTimeout(60_000)
  await page.getByRole('tab', { name: '캔버스' }).click()
  await page.getByRole('button', { name: '넓게' }).click()
  for (let n = 0; n < FRAMES; n++)
    await pageIn(foreignFrame(page, `${n}.html`))
      .locator('h1')
      .waitFor()
  await pause(SETTLED_MS)
  return { page, close, memory: rendererMemory }
}

const canvas = await openCanvas()
const { page } = canvas

/** Memory of the same window when all designs share one process. */
const memoryInOneProcess = openCanvas('--disable-features=IsolateSandboxedIframes').then(async (shared) => {
  const memory = shared.memory()
  await shared.close()
  return memory
})
const memoryPercentOfOneProcess = async () => (canvas.memory() / (await memoryInOneProcess)) * 100

/** Pans with one wheel event in each frame, in a circle, so that the designs stay visible. */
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
  'the memory of a window with 40 designs in sight, against one process for all of them': {
    aim: 350,
    unit: '%',
    run: memoryPercentOfOneProcess,
  },
  'the longest frame while a canvas of 40 frames is panned': {
    aim: 50,
    run: async () => {
      await page.getByRole('button', { name: '전체 보기' }).click()
      await pause(1000)
      return page.evaluate<number>(LONGEST_PANNING_FRAME)
    },
  },
  'the same some time after the person has turned to a few': {
    aim: 200,
    unit: '%',
    run: async () => {
      await page.getByText(/^0\.html/).dblclick()
      await pause(RESTING_MS)
      return memoryPercentOfOneProcess()
    },
  },
}

export const close = canvas.close
