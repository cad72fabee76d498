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
import { popupPage } from '../test/support/popup-page'
import { StartedApplication } from '../test/support/started-application'
import { VirtualScreen } from '../test/support/virtual-screen'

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

const page = await started.page()
await page.getByRole('textbox', { name: '메시지 입력' }).fill('인사')
await page.evaluate(`pelmoria.call('approval.setMode', { mode: 'ask' })`)
await page.keyboard.press('Enter')
const popup = await popupPage(page)
await page.getByText('안녕하세요!').waitFor()
screen.pressCloseButton('pelmoria')
while (screen.shows('pelmoria')) await pause(20)
screen.openOtherWindow('editor')
while (screen.focusedTitle() !== 'editor') await pause(20)

/** Writes a line whenever a window appears on the screen or leaves it. */
const windowList = spawn('xprop', ['-display', screen.display, '-root', '-spy', '_NET_CLIENT_LIST'])
const nextWindowChange = () => once(windowList.stdout, 'data').then(() => Date.now())
await nextWindowChange()

/** Gives the next card's id, and the time of the frame after the one that drew it. */
const PAINTED = `new Promise((resolve) => {
  const stop = pelmoriaShell.approvalPopup.onCards(([card]) => {
    if (!card) return
    stop()
    const painted = () => resolve([card.approval.id, Date.now()])
    const look = () => requestAnimationFrame(document.querySelector('main') ? painted : look)
    requestAnimationFrame(look)
  })
})`

const db = new Database(path.join(folder, 'data', 'engine.db'), { readonly: true })
const requestedAt = db.prepare('SELECT created_at FROM approvals WHERE id = ?').pluck()

const round = async (): Promise<number> => {
  const appeared = Promise.all([popup.evaluate<[string, number]>(PAINTED), nextWindowChange()])
  await page.evaluate(`pelmoria.call('zun.send', { text: '지워' })`)
  const [[id, paintedAt], shownAt] = await appeared
  const declined = page.evaluate(`new Promise((resolve) => {
    pelmoria.onEvent(({ type }) => type === 'turn.ended' && resolve())
    pelmoria.call('approval.decide', { id: '${id}', decision: 'decline' })
  })`)
  await Promise.all([declined, nextWindowChange()])
  return Math.max(paintedAt, shownAt) - Number(requestedAt.get(id))
}

export default {
  'an approval to its painted pop-up': {
    aim: 100,
    run: async () => {
      const times = []
      for (let i = 0; i < ROUNDS; i++) times.push(await round())
      return times.sort((a, b) => a - b)[Math.floor(ROUNDS / 2)]
    },
  },
}

export const close = async () => {
  windowList.kill()
  await started.end('SIGTERM')
}
