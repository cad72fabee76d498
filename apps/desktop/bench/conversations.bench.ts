// The sidebar and the map with thousands of conversations in a project.
import { mkdirSync, mkdtempSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { fillProject } from '@pelmoria/engine/testing/fill-project'
import { StartedApplication } from '../test/support/started-application'
import { VirtualScreen } from '../test/support/virtual-screen'

const CONVERSATIONS = 3000

const folder = realpathSync(mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-')))
const screen = await VirtualScreen.open()
const env = { ...process.env, DISPLAY: screen.display, DBUS_SESSION_BUS_ADDRESS: undefined }
let started = new StartedApplication(folder, env)
process.on('exit', () => {
  started.killAll()
  screen.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
})

const dir = path.join(folder, 'shop')
mkdirSync(dir)
const project = await (await started.page()).evaluate<{ id: string; dir: string }>(
  `pelmoria.call('project.add', { dir: ${JSON.stringify(dir)} }).then(({ project }) => project)`,
)
await started.end('SIGTERM')
fillProject(path.join(folder, 'data', 'engine.db'), project, CONVERSATIONS)

started = new StartedApplication(folder, env)
const page = await started.page()
const row = (name: string | RegExp) => page.getByRole('navigation').getByRole('button', { name })
await row(/^나중에$/).click()
await row(/^shop$/).waitFor()

/** Runs in the page: milliseconds from a press to the frame that shows its outcome. */
await page.evaluate(`globalThis.timeUntil = (button, shown) => new Promise((resolve) => {
  const start = performance.now()
  const look = () => {
    if ([...document.querySelectorAll('nav li, main')].some((one) => one.textContent.includes(shown))) {
      setTimeout(() => resolve(performance.now() - start)) // once this frame is painted
    } else requestAnimationFrame(look)
  }
  const named = ({ textContent }) => textContent.startsWith(button)
  ;[...document.querySelectorAll('nav button, main button')].find(named).click()
  requestAnimationFrame(look)
})`)
const timeUntil = (button: string, shown: string) =>
  page.evaluate<number>(`timeUntil(${JSON.stringify(button)}, ${JSON.stringify(shown)})`)

/** Unfolded for the first time, as after a start. */
const firstList = () => timeUntil('shop', '대화 0')

export default {
  [`first list of a project with ${CONVERSATIONS} conversations`]: { aim: 100, run: firstList },
  'its next conversations, after "더 보기"': { aim: 100, run: () => timeUntil('2695개 더 보기', '대화 99') },
  'one of those opened': { aim: 100, run: () => timeUntil('대화 99', '답이에요') },
  'the list folded again, with that one still in it': { aim: 50, run: () => timeUntil('접기', '개 더 보기') },
}
