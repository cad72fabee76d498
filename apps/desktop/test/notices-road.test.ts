// How the application reaches a person who works in another program. It runs with the real agent program, on a screen
// and a desktop of the test's own.
import { existsSync, readFileSync, realpathSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { expect, onTestFinished } from 'vitest'
import { openWithAgent } from './support/agent-application'
import { DESKTOP_NEEDS, startLinuxDesktop } from './support/linux-desktop'
import { popupDaemon } from './support/popup-daemon'
import { popupPage, withFirstTurn } from './support/popup-page'
import { APPLICATION_NEEDS } from './support/started-application'
import { SCREEN_NEEDS } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS, ...DESKTOP_NEEDS, 'xev')

const POPUP_TITLE = '.*승인 요청.*'

/** Starts the application in a process whose main thread is blocked for ten seconds by a signal. */
const HANGING = `
process.on('SIGUSR2', () => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 10_000))
await import(process.argv[2])`

const open = async () => {
  const folder = realpathSync(tempFolder())
  const memo = path.join(realpathSync(tempFolder()), 'memo.txt')
  const script = {
    인사: ['안녕하세요!'],
    메모: [{ tool: 'Write', input: { file_path: memo, content: '글' } }, '메모를 썼어요.'],
  }
  const desktop = await startLinuxDesktop()
  onTestFinished(() => desktop.close())
  await desktop.addPanel()
  await desktop.showNotices()
  const launcher = path.join(folder, 'launcher.mjs')
  writeFileSync(launcher, HANGING)
  const { application, screen, page } = await openWithAgent(folder, script, { env: desktop.env, launcher })
  const messageBox = page.getByRole('textbox', { name: '메시지 입력' })
  await messageBox.waitFor()

  const call = <Answer>(method: string, params: object) =>
    page.evaluate<Answer>(`pelmoria.call('${method}', ${JSON.stringify(params)})`)
  await call('approval.setMode', { mode: 'ask' })
  /** The person closes the window and switches to another program. */
  const leave = async () => {
    screen.pressCloseButton('pelmoria')
    await expect.poll(() => screen.shows('pelmoria')).toBe(false)
    screen.openOtherWindow('editor')
    await expect.poll(() => screen.focusedTitle()).toBe('editor')
  }
  return { application, folder, memo, screen, desktop, page, messageBox, call, leave }
}

test('an approval is answered in the pop-up while the main window is hidden, and the focus stays where it was', async () => {
  const { memo, screen, desktop, page, messageBox, call, leave } = await open()
  await messageBox.fill('인사')
  await withFirstTurn(page, screen, () => page.keyboard.press('Enter'))
  const popup = await popupPage(page)
  await page.getByText('안녕하세요!').waitFor()
  expect(screen.shows(POPUP_TITLE)).toBe(false)
  await leave()

  await call('zun.send', { text: '메모' })
  await expect.poll(() => screen.shows(POPUP_TITLE)).toBe(true)
  const approve = popup
    .getByRole('region', { name: /^승인 요청/ })
    .getByRole('button', { name: '올리기', exact: true })
  await approve.waitFor()
  await expect.poll(() => popup.evaluate('document.body.scrollHeight - innerHeight')).toBeLessThan(12)
  await expect
    .poll(() => popup.evaluate('[screenX + outerWidth, screenY + outerHeight]'))
    .toEqual([1440 - 16, 900 - 16])
  expect(screen.focusedTitle()).toBe('editor')

  // Click with the real pointer until it works, since the card ignores clicks in its first moments.
  const middle = await approve.evaluate((button) => {
    const { x, y, width, height } = button.getBoundingClientRect()
    return { x: x + width / 2, y: y + height / 2 }
  })
  const [left = 0, top = 0] = await popup.evaluate<number[]>('[screenX, screenY]')
  let nudge = 0
  const shownAfterClick = () => {
    screen.click(left + middle.x + (nudge++ % 2), top + middle.y)
    return screen.shows(POPUP_TITLE)
  }
  await expect.poll(shownAfterClick, { interval: 300 }).toBe(false)
  await page.getByText('메모를 썼어요.').waitFor()
  expect(readFileSync(memo, 'utf8')).toBe('글')
  await expect.poll(() => screen.focusedTitle()).toBe('editor')
  expect([screen.shows('pelmoria'), desktop.shown]).toEqual([false, []])
})

test('with the pop-up switched off in the settings, a notification leads to its conversation', async () => {
  const { screen, desktop, page, call, leave } = await open()
  await page.getByRole('button', { name: /사용 중/ }).click()
  await page.getByRole('switch', { name: '승인 카드 창' }).uncheck()
  const { project } = await call<{ project: { id: string } }>('project.add', {
    dir: realpathSync(tempFolder()),
  })
  const { session } = await call<{ session: { key: string } }>('session.create', { projectId: project.id })
  await call('session.rename', { key: session.key, title: '가게 메모' })
  await leave()

  await call('session.send', { key: session.key, text: '메모' })
  await expect
    .poll(() => desktop.shown)
    .toEqual([['pelmoria', expect.any(String), '가게 메모', '승인이 필요해요']])
  desktop.pressNotice(7)
  await page.getByRole('region', { name: /^승인 요청/ }).waitFor()
  await expect.poll(() => screen.focusedTitle()).toBe('pelmoria')
  expect(screen.shows(POPUP_TITLE)).toBe(false)
})

test('the daemon reaches the person and a stranger does not; a hang is logged; a quit takes the registration back', async () => {
  const { application, folder, screen, desktop } = await open()
  const daemon = popupDaemon(folder)
  expect(await daemon.stranger({ kind: 'notify', args: ['가짜', '알림'] })).toBe('')
  await daemon.stranger(
    { challenge: '0'.repeat(32) },
    { kind: 'notify', args: ['가짜', '알림'], proof: '0'.repeat(64) },
  )
  expect(await daemon.request(['notify', '지우', '안녕'])).toMatchObject({ code: 0, stdout: '' })
  await expect.poll(() => desktop.shown.map(([, , title]) => title)).toEqual(['지우'])

  const asked = daemon.request(['ask', 'Post', '보낼 글', '올릴까요?'])
  let card = ''
  await expect
    .poll(() => {
      card = screen.focusedTitle()
      return card
    })
    .toMatch(/Post$/)
  const shownAfterClose = () => {
    screen.pressCloseButton(card)
    return screen.shows(card)
  }
  await expect.poll(shownAfterClose).toBe(false)
  expect(await asked).toMatchObject({ code: 0, stdout: 'deny\n\n' })

  const log = path.join(folder, 'data', 'logs', 'hang.log')
  process.kill(daemon.registration().pid, 'SIGUSR2')
  await expect
    .poll(() => readFileSync(log, 'utf8'))
    .toMatch(
      /Z main process not answering for \d{4}ms \(still stuck\).*\n\S+ main process held up (9|1\d)\d{3}ms/,
    )

  expect(await application.end('SIGTERM')).toBe(0)
  expect([daemon.file, path.join(folder, '.pelmoria', 'app-popup.sock')].filter(existsSync)).toEqual([])
})
