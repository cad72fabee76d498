// The sidebar and the map with thousands of conversations in a project.
import { mkdirSync, mkdtempSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { fillProject } from '@pelmoria/engine/testing/fill-project'
import { StartedApplication } from '../test/support/started-application'
import { VirtualScreen } from '../test/support/virtual-screen'

const CONVERSATIONS = 3000
const YEAR_MS = 365 * 24 * 60 * 60_000

const folder = realpathSync(mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-')))
const screen = await VirtualScreen.open()
const env = { ...process.env, DISPLAY: screen.display, DBUS_SESSION_BUS_ADDRESS: undefined }
/**
 * Assigned again below. The exit handler reads the variable when it runs, so it kills the
 * application that was started last.
 */
let started = new StartedApplication(folder, env)
process.on('exit', () => {
  started.killAll()
  screen.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
})

const addProject = async (name: string) => {
  const dir = path.join(folder, name)
  mkdirSync(dir)
  return (await started.page()).evaluate<{ id: string; dir: string }>(
    `pelmoria.call('project.add', { dir: ${JSON.stringify(dir)} }).then(({ project }) => project)`,
  )
}
const project = await addProject('shop')
const year = await addProject('year')
// The first run creates the database and the two projects, whose ids are needed to fill them. It
// has to end before the rows are written directly into the file, and the second start then reads
// them.
await started.end('SIGTERM')
const database = path.join(folder, 'data', 'engine.db')
fillProject(database, project, CONVERSATIONS)
fillProject(database, year, CONVERSATIONS, Date.now(), YEAR_MS) // nearly all are in the archive

started = new StartedApplication(folder, env)
const page = await started.page()
const row = (name: string | RegExp) => page.getByRole('navigation').getByRole('button', { name })
await row(/^나중에$/).click()
await row(/^shop$/).waitFor()

/** Runs in the page: milliseconds from a click to the frame that shows its result. */
await page.evaluate(`globalThis.timeUntil = (button, place, shown) => new Promise((resolve) => {
  const start = performance.now()
  const look = () => {
    if (document.querySelector(place).textContent.includes(shown)) {
      setTimeout(() => resolve(performance.now() - start)) // once this frame is painted
    } else requestAnimationFrame(look)
  }
  const named = ({ textContent }) => textContent.startsWith(button)
  ;[...document.querySelectorAll('nav button, main button')].find(named).click()
  requestAnimationFrame(look)
})`)
/**
 * The texts are pasted between single quotes, so they must not contain a quote or a backslash. The
 * first button whose text starts with `button` is clicked; if there is none, the call fails.
 * `shown` must not be in `place` before the click, or the first frame would already count as the
 * result.
 */
const timeUntil = (button: string, place: 'nav' | 'main', shown: string) =>
  page.evaluate<number>(`timeUntil('${button}', '${place}', '${shown}')`)

export default {
  [`list of a project with ${CONVERSATIONS} conversations`]: {
    aim: 100,
    run: () => timeUntil('shop', 'nav', '대화 0'),
  },
  'its next conversations, after "더 보기"': {
    aim: 100,
    // The label contains a count, so it changes with `CONVERSATIONS`. The cases share one page and
    // build on each other: this one needs the list that the case before has opened, and the next
    // one needs the rows that appear here.
    run: () => timeUntil('2695개 더', 'nav', '대화 49'),
  },
  'one of those, the first conversation opened since the start': {
    aim: 200,
    run: () => timeUntil('대화 49', 'main', '답이에요'),
  },
  'the list folded again': { aim: 100, run: () => timeUntil('접기', 'nav', '2694개 더') },
  'the radar with all of them': { aim: 500, run: () => timeUntil('레이더', 'main', '대화 0') },
  'the archive of a year': {
    aim: 100,
    run: async () => {
      // The script in the page does not wait for a button to appear, so this has to happen before
      // the time starts.
      await page.getByRole('button', { name: /^보관함/ }).waitFor()
      return timeUntil('보관함', 'main', '되돌리기')
    },
  },
  'a conversation taken out of it': {
    aim: 200,
    run: async () => {
      // Needs the archive that the case before has opened. The count is read first because the
      // result is recognised by the next lower one: from 2990, the page must show 2989. Without a
      // count in the text this becomes NaN, which the page would never show.
      const archived = Number(/보관함 (\d+)/.exec((await page.getByRole('main').textContent()) ?? '')?.[1])
      return timeUntil('되돌리기', 'main', `보관함 ${archived - 1}`)
    },
  },
}

export const close = () => started.end('SIGTERM')
