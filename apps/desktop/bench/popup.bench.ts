// How long an approval takes to appear in the pop-up while the person works in another program.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { claudeProgram } from '@pelmoria/stand-ins/claude-program'
import { startModelServer } from '@pelmoria/stand-ins/model'
import Database from 'better-sqlite3'
import { StartedApplication } from '../test/support/started-application'
import { VirtualScreen } from '../test/support/virtual-screen'

/**
 * Runs a scripted agent turn that asks for approval, and compares two readings of the wall clock:
 * created_at in the engine's database, and the moment when the pop-up is both painted and listed
 * as a window. The preparation has to come in this order: one complete turn, then the main window
 * is closed, then another window takes the focus. Scripts still run in the main window's page
 * after that.
 */
const ROUNDS = 9

const folder = realpathSync(mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-')))
const screen = await VirtualScreen.open()
const model = await startModelServer({
  인사: ['안녕하세요!'],
  지워: [{ tool: 'Bash', input: { command: 'rm -rf menu' } }, '그만둘게요.'],
})
const started = new StartedApplication(folder, {
  ...process.env,
  ...model.claudeEnv(folder),
  PATH: `${path.dirname(claudeProgram())}:${process.env.PATH}`,
  DISPLAY: screen.display,
  DBUS_SESSION_BUS_ADDRESS: undefined,
})
process.on('exit', () => {
  started.killAll()
  screen.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
})

/** Script for the main window that sends a message and waits for the end of its turn. */
const runTurnJs = (text: string) => `new Promise((resolve) => {
  const stop = pelmoria.onEvent(({ type }) => {
    if (type !== 'turn.ended') return
    stop()
    resolve(1)
  })
  pelmoria.call('zun.send', { text: '${text}' })
})`

await started.numberFrom(`document.querySelector('#composer') && 1`)
await started.numberFrom(`pelmoria.call('approval.setMode', { mode: 'ask' }).then(() => 1)`)
await started.numberFrom(runTurnJs('인사'))
screen.pressCloseButton('pelmoria')
while (screen.shows('pelmoria')) await pause(20)
screen.openOtherWindow('editor')
while (screen.focusedTitle() !== 'editor') await pause(20)

/** Prints a line whenever a window opens or closes. */
const windowList = spawn('xprop', ['-display', screen.display, '-root', '-spy', '_NET_CLIENT_LIST'])
const nextWindowChange = () => once(windowList.stdout, 'data').then(() => Date.now())
// With -spy, xprop first prints the present list. That output is used up here, or the first round
// would take it for its pop-up.
await nextWindowChange()

/** Sets `painted` to the time of the frame after the one that drew the next approval card. */
const WATCH_NEXT_CARD = `globalThis.painted = new Promise((resolve) => {
  const stop = pelmoriaShell.approvalPopup.onCards(([card]) => {
    if (!card) return
    stop()
    const drawn = () => resolve(Date.now())
    const look = () => requestAnimationFrame(document.querySelector('main') ? drawn : look)
    requestAnimationFrame(look)
  })
}), 1`

const db = new Database(path.join(folder, 'data', 'engine.db'), { readonly: true })
const pending = db.prepare<[], { id: string; created_at: number }>(
  `SELECT id, created_at FROM approvals WHERE status = 'pending'`,
)

const measurePopupDelay = async (): Promise<number> => {
  // The watches are set before the message goes out, as a card that came earlier would be missed.
  // The turn is not awaited yet, since it goes on only once the approval is decided.
  await started.numberFrom(WATCH_NEXT_CARD, 'popup.html')
  const shown = nextWindowChange()
  const ended = started.numberFrom(runTurnJs('지워'))
  // The later of the two counts. With an approval created at 1000, a card painted at 1060 and a
  // window listed at 1075, the round gives 75 ms.
  const appearedAt = Math.max(await started.numberFrom('painted', 'popup.html'), await shown)
  const approval = pending.get()
  if (!approval) throw new Error('The pop-up shows a card that nobody asked for.')
  // Listening starts before the decision, and the closing is awaited below. Otherwise the next
  // round could take this change for its own pop-up.
  const gone = nextWindowChange()
  await started.numberFrom(
    `pelmoria.call('approval.decide', { id: '${approval.id}', decision: 'decline' }).then(() => 1)`,
  )
  await Promise.all([ended, gone])
  return appearedAt - approval.created_at
}

export default {
  'an approval to its painted pop-up': {
    aim: 100,
    run: async () => {
      const times = []
      for (let i = 0; i < ROUNDS; i++) times.push(await measurePopupDelay())
      // Index 4 of nine sorted times is the median, so a few slow rounds hardly move it.
      return times.sort((a, b) => a - b)[Math.floor(ROUNDS / 2)]
    },
  },
}

export const close = async () => {
  windowList.kill()
  await started.end('SIGTERM')
}
