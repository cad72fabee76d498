// Windows of other programs, mirrored in the rail. The browser's window picker always chooses the window "Sample".

import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { startAgentDesktop } from '@pelmoria/stand-ins/agent-desktop'
import { expect, onTestFinished } from 'vitest'
import { APPLICATION_NEEDS, StartedApplication } from './support/started-application'
import { SCREEN_NEEDS, VirtualScreen } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS, 'xev')

const MIRRORING = { PELMORIA_APP_MIRROR: '1' }
/**
 * A piece of page code, not a value. It is pasted into evaluated scripts, both to read the entry
 * and to assign it.
 */
const STORED = `localStorage['pelmoria.appMirror.tabs']`

/**
 * Stores every captured track, and the last canvas that was exported as a picture, in globals that the test can read.
 */
const WATCH_TRACKS = `{
  const { toDataURL } = HTMLCanvasElement.prototype
  HTMLCanvasElement.prototype.toDataURL = function (type) {
    globalThis.cutFrom = this
    return toDataURL.call(this, type)
  }
  const ask = navigator.mediaDevices.getDisplayMedia.bind(navigator.mediaDevices)
  globalThis.tracks = []
  navigator.mediaDevices.getDisplayMedia = async (options) => {
    if (globalThis.refusal) throw new DOMException(refusal, 'NotAllowedError')
    const stream = await ask(options)
    tracks.push(...stream.getTracks())
    return stream
  }
}`

/**
 * Starts the application in its own temporary home on its own virtual screen, opens the browser
 * tab of the rail and returns helpers for the page. The extra variables come last and can replace
 * the basic ones.
 */
const start = async (more: NodeJS.ProcessEnv) => {
  const folder = await mkdtemp(path.join(tmpdir(), 'pelmoria-mirror-'))
  const screen = await VirtualScreen.open()
  const application = new StartedApplication(
    folder,
    { PATH: '/usr/bin:/bin', HOME: folder, DISPLAY: screen.display, ...more },
    { browserFlags: '--auto-select-window-capture-source-by-title=Sample' },
  )
  // Registered before the first wait for the page, so a start that fails there is cleaned up too.
  // The application must have ended before its screen closes and its folder is removed, as it may
  // use both until then.
  onTestFinished(async () => {
    application.killAll()
    await application.ended
    screen.close()
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  })
  const page = await application.page()
  page.setDefaultTimeout(20_000)
  const tab = (name: string) => page.getByRole('tab', { name, exact: true })
  const button = (name: string) => page.getByRole('button', { name, exact: true }).first()
  await tab('브라우저').click()
  // This must run before the first capture, because only later calls go through the replaced
  // functions.
  await page.evaluate(WATCH_TRACKS)
  return {
    screen,
    page,
    tab,
    button,
    says: (words: string) => page.getByText(words).waitFor(),
    // Gives one state for each captured track, in the order of capture: "live" while it runs and
    // "ended" after it has stopped. A second entry therefore means that a second capture was made.
    tracks: () => page.evaluate('tracks.map((track) => track.readyState)'),
  }
}

/** Starts with two windows on the screen. The control program lists both. */
const startWithWindows = async () => {
  const program = await startAgentDesktop()
  onTestFinished(() => program.close())
  const app = await start({ ...MIRRORING, ...program.env })
  // The bounds are in screen coordinates. The window starts at 100, 100, so inside its picture the
  // frame runs from 10 to 68 in both directions.
  const frame = { role: 'button', name: '테두리', bounds: { x: 110, y: 110, width: 58, height: 58 } }
  // The list is filled after the start, because the window ids come from the application's screen.
  program.desktop.windows = ['Sample', 'Other'].map((title, index) => ({
    id: `w-${app.screen.openPatternWindow(title, 400, 200)}`,
    pid: 5_000_001 + index,
    app_name: `앱 ${index + 1}`,
    title,
    bounds: { x: 100, y: 100, width: 400, height: 200 },
    elements: [frame],
  }))
  // Goes through the picker. The name is that of the app followed by the window's title, such as
  // "앱 1 Sample".
  const choose = async (name: string) => {
    await app.button('앱 창 띄우기').click()
    await app.button(name).click()
  }
  // Returns the arguments of every recorded call of one command, oldest first. Calls that the test
  // makes fail are among them.
  const called = (name: string) =>
    program.calls.filter(({ command }) => command === name).map(({ args }) => args)
  return { ...app, program, choose, called }
}

/** Returns for each point of a picture whether it is dark. */
const darkAt = (picture: string, points: number[][]) => `(async () => {
  const bitmap = await createImageBitmap(${picture})
  const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')
  context.drawImage(bitmap, 0, 0)
  const dark = ${JSON.stringify(points)}.map(([x, y]) => context.getImageData(x, y, 1, 1).data[0] < 128)
  return [bitmap.width, bitmap.height, ...dark]
})().catch(String)`

test('a window is shown, docked, clicked and scrolled, and an element of it is picked', async () => {
  const { screen, page, program, choose, called, tab, button, says, tracks } = await startWithWindows()
  await choose('앱 1 Sample')
  // The first point lies on the dark border of the pattern, the second inside it and the third
  // outside. The expected list starts with the picture's size, 400 by 200.
  const frame = darkAt(`document.querySelector('video')`, [
    [12, 40],
    [40, 40],
    [300, 100],
  ])
  await expect.poll(() => page.evaluate(frame)).toEqual([400, 200, true, false, false])
  await says('누르면 실제 앱이 이 자리에 떠요')

  // A real click in the middle of the docked window reaches the middle of its mirrored picture.
  const video = page.locator('video')
  const box = await video.evaluate((element) => element.getBoundingClientRect().toJSON())
  const sample = program.desktop.windows[0] as Required<(typeof program.desktop.windows)[0]>
  // Docking has finished when the control program's window has taken the size of the video
  // element. Before that, the middle computed below would be wrong.
  await expect
    .poll(() => sample.bounds)
    .toMatchObject({ width: Math.round(box.width), height: Math.round(box.height) })
  const [x, y] = [sample.bounds.x + box.width / 2, sample.bounds.y + box.height / 2]
  // The click goes to the screen and not through the page, so the application's window must have
  // the focus first.
  screen.activate('pelmoria')
  await expect.poll(() => screen.hasFocus('pelmoria')).toBe(true)
  screen.click(x, y)
  await expect.poll(() => called('mouse_click')).toHaveLength(1)
  const [clickedX, clickedY] = String(called('mouse_click')[0]?.xy).split(',').map(Number)
  // A negative precision widens the tolerance, which is half of ten to the power of its opposite:
  // -0.7 allows about 2.5 pixels, -1 allows 5.
  expect([clickedX, clickedY]).toEqual([expect.closeTo(x, -0.7), expect.closeTo(y, -1)])

  // With fitting switched off, the window can be put back to its first place and size, so that
  // picture and screen coordinates differ by exactly 100.
  await page.getByRole('switch', { name: '레일에 맞추기' }).uncheck()
  sample.bounds = { x: 100, y: 100, width: 400, height: 200 }
  const scale = box.width / 400
  // Takes a point of the captured window and moves the pointer to it on the page. The picture is
  // centred vertically in its box, so y is measured from the window's middle at 100: y 50 lies 50
  // window pixels, times the scale, above the centre.
  const moveTo = (x: number, y: number) =>
    page.mouse.move(box.x + x * scale, box.y + box.height / 2 + (y - 100) * scale)
  const clickAt = async (x: number, y: number, button: 'left' | 'right' | 'middle' = 'left') => {
    await moveTo(x, y)
    await page.mouse.down({ button })
    await page.mouse.up({ button })
  }
  await clickAt(100, -20) // on the bar above the picture
  await clickAt(100, 50, 'right')
  await clickAt(300, 150, 'middle')
  await page.mouse.wheel(0, 100)
  // The pointer still rests at 300, 150 of the window, which is 400, 250 on the screen. Scrolling
  // down by 100 arrives as -3.
  await expect
    .poll(() => called('mouse_wheel'))
    .toEqual([{ x: expect.closeTo(400, -0.5), y: expect.closeTo(250, -0.5), dy: -3 }])
  // The click while docked is skipped. The one on the bar is absent, as it hit no part of the
  // window, and the middle button arrives as a left click. The patterns leave one pixel for
  // rounding.
  expect(called('mouse_click').slice(1)).toEqual([
    { xy: expect.stringMatching(/^(199|200),(149|150)$/), button: 'right' },
    { xy: expect.stringMatching(/^(399|400),(249|250)$/), button: 'left' },
  ])
  program.answers.mouse_click = () => Promise.reject(new Error('no'))
  await clickAt(100, 50)
  await says('실제 창을 앞으로 가져오지 못했어요')

  await button('요소 선택').click()
  await says('화면에서 요소를 눌러 고르세요')
  // Escape ends the picking without a choice, and the usual hint returns.
  await page.keyboard.press('Escape')
  await says('누르면 실제 앱이 이 자리에 떠요')
  await button('요소 선택').click()
  await says('화면에서 요소를 눌러 고르세요')
  // This is 400, 250 on the screen, outside the only listed element, so nothing can be picked
  // there.
  await clickAt(300, 150)
  await says('이 자리는 요소를 읽지 못했어요')
  // This is 140, 140 on the screen, inside the frame that runs from 110 to 168. Hovering already
  // names the element.
  await moveTo(40, 40)
  await says('button "테두리"')
  await clickAt(40, 40)
  await says('골랐어요 — 메시지와 함께 보내져요')
  await page.locator('#composer:focus').waitFor()
  // One click while docked, two passed on and one that failed make four. Picking an element must
  // not click in the real window.
  expect(called('mouse_click')).toHaveLength(4)
  await page
    .getByRole('list', { name: '첨부한 요소' })
    .getByText(/<button>.*테두리.*앱 1/)
    .waitFor()
  // The cut-out starts at 10, 10 of the window, so its point 2, 30 is the window's 12, 40. Both
  // side borders are dark and the middle is light, which shows that the cut is neither shifted nor
  // scaled.
  const cutOut = darkAt('cutFrom', [
    [2, 30],
    [30, 30],
    [56, 30],
  ])
  expect(await page.evaluate(cutOut)).toEqual([58, 58, true, false, true])

  // The capture continues while a browser tab is shown, and ends when the captured window closes.
  await tab('새 탭').click()
  await tab('Sample').click()
  await expect.poll(() => page.evaluate(frame)).toEqual([400, 200, true, false, false])
  // A single live track means that coming back to the tab did not ask for a new capture.
  expect(await tracks()).toEqual(['live'])
  screen.pressCloseButton('Sample')
  await says('창이 닫혔어요')
  expect(await button('요소 선택').isDisabled()).toBe(true)
})

test('a capture of another window is stopped, and a refusal by the system is told from a cancelled chooser', async () => {
  const { page, choose, button, says, tracks } = await startWithWindows()
  // The browser still captures "Sample", so the window that was asked for and the one that was
  // captured differ.
  await choose('앱 2 Other')
  await says('다른 창을 골라서 공유를 멈췄어요')
  expect([await tracks(), await page.locator('video').count()]).toEqual([['ended'], 0])

  // Sets the global that the replaced capture function reads. Both refusals have the same error
  // name, so only the message can tell a cancelled chooser from a missing permission.
  await page.evaluate(`refusal = 'Permission denied by user'`)
  await button('다시 고르기').click()
  await says('공유할 창을 고르지 않았어요')
  await page.evaluate(`refusal = 'Permission denied by system'`)
  await button('다시 고르기').click()
  await says('화면 기록 권한이 필요해요')
  // The missing permission is remembered: opening the picker again still shows the notice, and
  // only the button to check again leads back to the list.
  await button('앱 창 띄우기').click()
  await says('화면 기록 권한이 필요해요')
  await button('다시 확인').click()
  await says('어느 앱을 띄울까요?')
})

test('app tabs come back with the rail tab, and a closed one stays closed', async () => {
  const { page, program, choose, tab, button, tracks } = await startWithWindows()
  await choose('앱 1 Sample')
  await expect.poll(tracks).toEqual(['live'])
  // The rail tab is already open, so this press closes it, and the capture must end with it.
  await tab('브라우저').click()
  await expect.poll(tracks).toEqual(['ended'])

  // Two stored entries belong to the same window, whose title has changed since.
  await page.evaluate(`${STORED} = ${STORED}.replace(']', ', {"app": "앱 1", "title": "old"}, {"app": 7}]')`)
  // The window keeps its app name and loses its old title, so both entries must lead to one tab
  // called "new". The locator below would fail on two. The entry with the number 7 has no usable
  // name or title and must be passed over.
  Object.assign(program.desktop.windows[0] ?? {}, { title: 'new' })
  await tab('브라우저').click()
  // The tab comes back unselected, and no capture starts until it is pressed.
  expect(await tab('new').getAttribute('aria-selected')).toBe('false')
  await tab('new').click()
  await expect.poll(tracks).toEqual(['ended', 'live'])
  await button('new 탭 닫기').click()
  await page.getByRole('textbox', { name: '주소' }).waitFor()
  // Closing ends the second capture too and empties the stored list, so nothing is left to come
  // back.
  expect([await tracks(), await page.evaluate(STORED)]).toEqual([['ended', 'ended'], '[]'])
})

test.each([
  ['without the control program', MIRRORING, '띄울 수 있는 창이 없어요'],
  ['on Linux', {}, '앱 창은 지금 macOS와 Windows에서만 띄울 수 있어요'],
])('%s the picker says so', async (_, env, words) => {
  // Uses the plain start, so no control program is there to list windows. The second case also
  // leaves the mirroring variable out.
  const { button, says } = await start(env)
  await button('앱 창 띄우기').click()
  await says(words)
})
