// The update section and banner, with a simulated updater.
import type { UpdateStatus } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { ApplicationPage } from './support/application-page'

/**
 * The page's updater is replaced by a script whose two functions the test calls: one pushes a
 * status to the listeners, the other answers the page's first question. Each case is pushed in
 * turn and compared with the sentence and buttons in the settings section and in the banner.
 */
const app = new ApplicationPage()

/** The test decides when the updater answers the first question. */
const UPDATES = `{
  const listeners = new Set()
  const asked = Promise.withResolvers()
  globalThis.answerStatus = asked.resolve
  globalThis.pushStatus = (status) => listeners.forEach((listener) => listener(status))
  pelmoriaShell.updates = {
    status: () => asked.promise,
    onStatus: (listener) => (listeners.add(listener), () => listeners.delete(listener)),
  }
}`

test('each status has its sentence and buttons, and an answer that comes after a push is dropped', async () => {
  const page = await app.open()
  // An init script takes effect at the next navigation, hence the reload.
  await page.addInitScript(UPDATES)
  await page.reload()
  await app.button('사이드바 접기').click()
  await app.button('설정').click()
  await page.getByRole('link', { name: '앱 업데이트' }).waitFor()
  const section = page.getByRole('region', { name: '앱 업데이트' })
  const banner = page.locator('[data-update-banner]')
  const buttons = (place: typeof section) => place.getByRole('button', { disabled: false }).allInnerTexts()

  // A missing fourth entry means that no banner is shown; an empty list means a banner without a
  // usable button.
  const cases: [Omit<UpdateStatus, 'version'>, line: string, buttons: string[], banner?: string[]][] = [
    [{ state: 'off', why: 'dev' }, '개발용 실행이라', []],
    [{ state: 'off', why: 'store' }, 'Microsoft Store', ['설치 파일 받기']],
    [
      { state: 'off', why: 'install-failed', next: '1.1.0' },
      '1.1.0 설치가 끝나지',
      ['설치 파일 받기'],
      ['설치 파일 받기'],
    ],
    [
      { state: 'latest', checkedAt: new Date().setHours(9, 5) },
      '최신 버전이에요 · 09:05에 확인',
      ['업데이트 확인'],
    ],
    [{ state: 'downloading', next: '1.1.0' }, '1.1.0 받는 중 0%', []],
    [{ state: 'downloading', percent: 40, required: true }, '받는 중 40%', [], []],
    [
      { state: 'error', message: 'HTTP 500', required: true },
      '못했어요 · HTTP 500',
      ['업데이트 확인'],
      ['설치 파일 받기'],
    ],
    [{ state: 'ready', next: '1.1.0' }, '준비됐어요', ['다시 시작해서 업데이트'], ['지금 다시 시작']],
  ]
  for (const [status, line, inSection, inBanner] of cases) {
    await page.evaluate(`pushStatus(${JSON.stringify({ version: '1.0.0', ...status })})`)
    // The push came first, so this `idle` must not replace it. A promise settles once, so the call
    // matters in the first case and does nothing in the later ones.
    await page.evaluate(`answerStatus({ version: '1.0.0', state: 'idle' })`)
    await section.getByRole('status').filter({ hasText: line }).waitFor()
    expect(await buttons(section)).toEqual(inSection)
    expect((await banner.count()) ? await buttons(banner) : undefined).toEqual(inBanner)
  }
})
