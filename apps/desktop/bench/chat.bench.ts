// How long the person waits until a conversation or the settings open, and for the first word of an answer.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { fillConversations } from '@pelmoria/engine/testing/fill-conversations'
import { claudeProgram } from '@pelmoria/stand-ins/claude-program'
import { startModelServer } from '@pelmoria/stand-ins/model'
import { StartedApplication } from '../test/support/started-application'
import { VirtualScreen } from '../test/support/virtual-screen'

const folder = realpathSync(mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-')))
const screen = await VirtualScreen.open()
let answers = 0
/** The model pauses for a second before it answers, as the fastest models do. */
const model = await startModelServer(() => [{ pause: 1000 }, `Answer ${++answers}.`])
const nextAnswer = () => `Answer ${answers + 1}.`
const env = {
  ...process.env,
  ...model.claudeEnv(folder),
  PATH: `${path.dirname(claudeProgram())}:${process.env.PATH}`,
  DISPLAY: screen.display,
  DBUS_SESSION_BUS_ADDRESS: undefined,
}
let started = new StartedApplication(folder, env)
process.on('exit', () => {
  program.kill('SIGKILL')
  started.killAll()
  screen.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
})

const LENGTHS = { long: 10_000, short: 100 }
type Name = keyof typeof LENGTHS

const dir = path.join(folder, 'shop')
mkdirSync(dir)
const keys = await (await started.page()).evaluate<Record<Name, string>>(`(async () => {
  const call = pelmoria.call
  const { project } = await call('project.add', { dir: ${JSON.stringify(dir)} })
  const keys = {}
  for (const title of ${JSON.stringify(Object.keys(LENGTHS))}) {
    const { session } = await call('session.create', { projectId: project.id })
    keys[title] = session.key
    await call('session.rename', { key: session.key, title })
  }
  return keys
})()`)
await started.end('SIGTERM')

fillConversations(path.join(folder, 'data'), {
  [keys.long]: LENGTHS.long,
  [keys.short]: LENGTHS.short,
})

started = new StartedApplication(folder, env)
const page = await started.page()
const row = (name: string | RegExp) => page.getByRole('navigation').getByRole('button', { name })
await row(/^나중에$/).click()
await row(/^shop$/).click()
// Once its window is open, the application runs postponed start tasks for some seconds.
await pause(4000)

/** Runs in the page: milliseconds from an action to the frame that shows its result. */
await page.evaluate(`globalThis.timeUntil = (text, act) => new Promise((resolve) => {
  let start = performance.now()
  const look = () => {
    if (document.querySelector('main').textContent.includes(text)) {
      setTimeout(() => resolve(performance.now() - start)) // once this frame is painted
    } else requestAnimationFrame(look)
  }
  act()
  requestAnimationFrame(look)
})`)

const timeToOpen = (name: Name) => async () => {
  await row(/^타모/).click()
  await page.locator('#composer[placeholder^="타모"]').waitFor()
  return page.evaluate<number>(`timeUntil('${LENGTHS[name] - 1}. 번째', () =>
    [...document.querySelectorAll('nav button')].find((row) => row.textContent.startsWith('${name}')).click())`)
}

const timeToFirstWord = async () => {
  await row(/^타모/).click()
  await page.locator('#composer').fill('hello')
  return page.evaluate<number>(
    `timeUntil('${nextAnswer()}', () => document.querySelector('main [aria-label="보내기"]').click())`,
  )
}

const timeToOpenSettings = async () => {
  // The settings are preloaded while the pointer is over the button, as a person's is for a moment before the press.
  await page.locator('[data-guide="settings"]').hover()
  await pause(150)
  const time = await page.evaluate<number>(
    `timeUntil('아직 추가한 계정이 없어요', () => document.querySelector('[data-guide="settings"]').click())`,
  )
  // Wait for the slowest section: its checks would disturb the next measurement.
  await page.getByText('하네스 ·').waitFor()
  await row('대화로 돌아가기').click()
  return time
}

const program = spawn(
  claudeProgram(),
  ['--print', '--verbose', '--input-format', 'stream-json', '--output-format', 'stream-json'],
  { cwd: dir, env, stdio: ['pipe', 'pipe', 'ignore'] },
)

const programTimeToFirstWord = async () => {
  const answer = nextAnswer()
  const start = performance.now()
  const message = { type: 'user', message: { role: 'user', content: 'hello' } }
  program.stdin.write(`${JSON.stringify(message)}\n`)
  let said = ''
  // Wait until the answer was printed twice: as a message, and in the final result.
  while (said.split(answer).length < 3) said += (await once(program.stdout, 'data'))[0]
  return performance.now() - start
}

export default {
  'opening the settings for the first time': { aim: 100, run: timeToOpenSettings },
  'opening the settings again': { aim: 100, run: timeToOpenSettings },
  'opening a conversation of 10,000 messages, against one of 100': {
    aim: 1.5,
    run: timeToOpen('long'),
    against: timeToOpen('short'),
  },
  'first painted word of an answer, against the agent program alone': {
    aim: 1.05,
    run: timeToFirstWord,
    against: programTimeToFirstWord,
  },
}
