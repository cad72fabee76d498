// The office in the started application, with the real agent and a teammate on the stand-in daemon.
import { existsSync, mkdirSync, realpathSync } from 'node:fs'
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { claudeProgram } from '@pelmoria/stand-ins/claude-program'
import { startModelServer } from '@pelmoria/stand-ins/model'
import { expect, onTestFinished } from 'vitest'
import { APPLICATION_NEEDS } from './support/started-application'
import { startInTeam } from './support/team-application'
import { SCREEN_NEEDS } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS)

test('a card is decided at its seat, the people keep still when they should, and a project is hidden', async () => {
  const folder = realpathSync(tempFolder())
  const dir = path.join(folder, 'shop')
  mkdirSync(dir)
  const model = await startModelServer({
    간판: [{ tool: 'Bash', input: { command: 'touch sign' } }, '만들었어요.'],
  })
  onTestFinished(() => model.close())
  const sessions = [{ name: '재고', cwd: '/home/minji/재고', status: 'busy' }]
  const { application, close } = await startInTeam(
    folder,
    { team: '빵집', person: '나', peers: [{ person: '민지', machine: 'pc', sessions }] },
    { ...model.claudeEnv(folder), PATH: `${path.dirname(claudeProgram())}:${process.env.PATH}` },
  )
  onTestFinished(close)
  const page = await application.page()
  page.setDefaultTimeout(60_000)
  await page.setViewportSize({ width: 1280, height: 800 })
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  const expectAnimations = () =>
    expect.poll(() => page.evaluate('document.querySelector("main").getAnimations({ subtree: true }).length'))

  await button('오피스').click()
  await page.evaluate(`(async () => {
    await pelmoria.call('approval.setMode', { mode: 'ask' })
    const { project } = await pelmoria.call('project.add', { dir: ${JSON.stringify(dir)} })
    const { session } = await pelmoria.call('session.create', { projectId: project.id })
    await pelmoria.call('session.send', { key: session.key, text: '간판' })
  })()`)
  await button('오피스 승인 1').waitFor()
  await page.locator('[data-state=approval][data-pose=sit]').waitFor() // The figure has walked in from the door.
  await button('비공개 대화 · 일하는 중').press('ArrowUp')
  await page.keyboard.press('Enter')
  const panel = page.getByRole('complementary', { name: '고른 대화' })
  await panel.getByRole('button', { name: '올리기', exact: true }).click()
  await button('간판 · 쉬는 중').waitFor()
  expect(existsSync(path.join(dir, 'sign'))).toBe(true)

  await expectAnimations().toBeGreaterThan(0)
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await expectAnimations().toBe(0)
  await page.emulateMedia({ reducedMotion: 'no-preference' })
  await expectAnimations().toBeGreaterThan(0)
  const toggleOffScreen = () => page.evaluate(`document.documentElement.toggleAttribute('data-off-screen')`)
  await toggleOffScreen()
  await expectAnimations().toBe(0)
  await toggleOffScreen()

  await button('간판 · 쉬는 중').click()
  await page.getByRole('tab', { name: '오피스' }).click()
  await button('간판 · 쉬는 중').and(page.locator('[aria-current=page]')).waitFor()

  await button('프로젝트').click()
  await button('shop').hover()
  await button('shop 팀에 숨기기').click()
  await button('shop 팀에 보이기').waitFor()
  await button(/사용 중/).click()
  await page.getByRole('switch', { name: '오피스에 내 방 보이기', checked: true }).click()
  await page.getByRole('switch', { name: '오피스에 내 방 보이기', checked: false }).waitFor()
})
