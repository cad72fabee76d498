// Agents that operate other applications: the started application with the real agent program, and a scripted control
// program.
import { realpathSync } from 'node:fs'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { startAgentDesktop } from '@pelmoria/stand-ins/agent-desktop'
import type { ModelInput } from '@pelmoria/stand-ins/model'
import { expect, onTestFinished, vi } from 'vitest'
import { openWithAgent } from './support/agent-application'
import { DESKTOP_NEEDS, startLinuxDesktop } from './support/linux-desktop'
import { APPLICATION_NEEDS } from './support/started-application'
import { SCREEN_NEEDS } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS, ...DESKTOP_NEEDS, 'xev')

const PATIENT = { timeout: 40_000 }
const BAND_TITLE = '.*AI 조작 중.*'

/**
 * For "NAME 앱" the model presses a key in that app; with "두 번" it does so twice. Then it repeats the tool's results.
 */
const script = ({ text, results }: ModelInput) => {
  const app = /(\S+) 앱/.exec(text.trim().split('\n').at(-1) ?? '')?.[1]
  if (results.length >= (text.includes('두 번') ? 2 : 1) || !app)
    return `결과: ${results.map((result) => result.split('\n')[0]).join(' / ')}`
  return { tool: 'mcp__pelmoria-desktop__desktop_press', input: { app, combo: 'tab' } }
}

const open = async () => {
  const folder = realpathSync(tempFolder())
  const [program, desktop] = await Promise.all([startAgentDesktop(), startLinuxDesktop()])
  onTestFinished(async () => void (await Promise.all([program.close(), desktop.close()])))
  await desktop.showNotices()
  const env = { ...desktop.env, ...program.env }
  const { application, screen, page } = await openWithAgent(folder, script, { env })
  const messageBox = page.getByRole('textbox', { name: '메시지 입력' })
  await messageBox.waitFor()
  await expect.poll(program.listed, PATIENT).toBe(true)
  await page.evaluate(
    `window.ended = []; pelmoria.onEvent((event) => event.type === 'turn.ended' && ended.push(event.status))`,
  )
  const call = <Answer>(method: string, params: object) =>
    page.evaluate<Answer>(`pelmoria.call('${method}', ${JSON.stringify(params)})`)
  const say = async (text: string) => {
    await messageBox.fill(text)
    await page.keyboard.press('Enter')
  }
  /** Makes the control program never answer a key press. */
  const hang = () => {
    program.answers.press = () => new Promise(() => {})
  }
  const pressed = () => program.calls.filter(({ command }) => command === 'press').map(({ args }) => args.app)
  const endedTurns = () => page.evaluate<string[]>('ended')
  return { application, program, screen, desktop, page, call, say, hang, pressed, endedTurns }
}

test('of two conversations one gets the desktop; the band names the application, and its button ends that turn', async () => {
  const { application, program, screen, page, call, say, hang, pressed, endedTurns } = await open()
  const { project } = await call<{ project: { id: string } }>('project.add', {
    dir: realpathSync(tempFolder()),
  })
  const { session } = await call<{ session: { key: string } }>('session.create', { projectId: project.id })
  await call('approval.setMode', { mode: 'all' })
  screen.openOtherWindow('editor')
  await expect.poll(() => screen.focusedTitle()).toBe('editor')

  hang()
  await call('session.send', { key: session.key, text: '<b>메모 앱' })
  await expect.poll(pressed, PATIENT).toEqual(['<b>메모'])
  // The press waits for the band, but not for as long as a very busy machine may need to show it.
  await expect
    .poll(() => [screen.shows(BAND_TITLE), screen.focusedTitle()], PATIENT)
    .toEqual([true, 'editor'])
  const pages = () => page.context().pages()
  const band = await vi.waitUntil(() => pages().find((one) => one.url().endsWith('/band.html')))
  await band.getByText('AI가 <b>메모을(를) 조작하는 중이에요').waitFor()
  await expect
    .poll(() => band.evaluate('[screenX, screenY, outerWidth, outerHeight]'))
    .toEqual([475, 8, 490, 36])
  expect(await band.getByRole('status').evaluate((line) => line.scrollWidth - line.clientWidth)).toBe(0)
  await expect(band.evaluate(`pelmoria.call('project.list', {})`)).rejects.toThrow()

  await say('메신저 앱')
  await page.getByText('결과: Another conversation is operating the desktop right now').waitFor()
  await expect.poll(endedTurns).toEqual(['done'])

  const button = await band.getByRole('button', { name: '멈추기' }).boundingBox()
  screen.click(475 + Number(button?.x) + Number(button?.width) / 2, 8 + 18)
  await expect.poll(endedTurns, PATIENT).toEqual(['done', 'interrupted'])
  await expect.poll(() => screen.shows(BAND_TITLE)).toBe(false)

  // The desktop can be controlled again. Closing the band's window stops a turn too.
  await say('메신저 앱')
  await expect.poll(pressed, PATIENT).toEqual(['<b>메모', '메신저'])
  await band.getByText('AI가 메신저을(를) 조작하는 중이에요').waitFor()
  screen.pressCloseButton('pelmoria - AI 조작 중 — pelmoria')
  await expect.poll(endedTurns, PATIENT).toEqual(['done', 'interrupted', 'interrupted'])

  expect(await application.end('SIGTERM')).toBe(0)
  await expect.poll(program.running).toBe(0)
})

test('an application is approved once; the turn goes on when the control program dies; our own browser is out of reach', async () => {
  const { program, page, call, say, pressed, endedTurns } = await open()
  await call('approval.setMode', { mode: 'ask' })
  program.answers.press = () => {
    if (pressed().length === 1) program.kill()
  }
  await say('메모 앱 두 번')
  const card = page.getByRole('region', { name: /^승인 요청/ })
  await card.getByText('메모').first().waitFor()
  await card.getByRole('button', { name: /^(올리기|실행)$/ }).click()
  await page.getByText(/결과: .*Connection closed.* \/ .*"ok":true/).waitFor()
  await expect.poll(endedTurns).toEqual(['done'])

  const browser = await page.context().browser()?.newBrowserCDPSession()
  const processes = (await browser?.send('SystemInfo.getProcessInfo'))?.processInfo
  program.desktop.apps.push({
    name: 'Browser',
    pid: Number(processes?.find(({ type }) => type === 'browser')?.id),
  })
  await call('approval.setMode', { mode: 'all' })
  await say('Browser 앱')
  await page.getByText('결과: That is pelmoria itself').waitFor()
  expect(pressed()).toEqual(['메모', '메모'])
})

test('where no window can float, a notification stands in for the band, and its click ends the turn', async () => {
  vi.stubEnv('PELMORIA_TEST_MODE', 'plain')
  onTestFinished(() => void vi.unstubAllEnvs())
  const { desktop, call, say, hang, endedTurns } = await open()
  await call('approval.setMode', { mode: 'all' })
  hang()
  await say('메모 앱')
  await expect.poll(() => desktop.shown.at(-1)?.[2], PATIENT).toBe('AI가 메모을(를) 조작하는 중이에요')
  const pressUntilStopped = () => {
    desktop.pressNotice(desktop.shown.length + 6) // the desktop numbers them from 7
    return endedTurns()
  }
  // A busy application misses the press of a notice whose number it has only just received. So press again.
  await expect.poll(pressUntilStopped, { ...PATIENT, interval: 1000 }).toEqual(['interrupted'])
})
