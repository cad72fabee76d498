/*
 * Presses controls of the started application through a screen reader and checks that the keyboard
 * focus ends on the pressed control, even with a half-written message in the text box. The reader
 * starts first, because its environment and browser flags are passed to the application. Each
 * press is repeated until it succeeds, then the focused name is polled.
 */
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { expect } from 'vitest'
import { openWithAgent } from './support/agent-application'
import { SCREEN_READER_NEEDS, startScreenReader } from './support/screen-reader'
import { APPLICATION_NEEDS } from './support/started-application'
import { SCREEN_NEEDS } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS, ...SCREEN_READER_NEEDS)

test('a press by a screen reader leaves the keys on its control, whatever was written before', async () => {
  const { env, browserFlags, press } = await startScreenReader()
  const { page, button } = await openWithAgent(tempFolder(), {}, { env, browserFlags })
  const focusedName = () =>
    page.evaluate('document.activeElement.ariaLabel ?? document.activeElement.textContent')
  // The second name is for a control that renames itself: folding the sidebar turns 사이드바 접기 into
  // 사이드바 펼치기.
  const pressAndStay = async (name: string, focused = name) => {
    await expect.poll(() => press(name)).toBe(true)
    await expect.poll(focusedName).toBe(focused)
  }
  const box = page.getByRole('textbox', { name: '메시지 입력' })
  await page.getByRole('tab', { name: '시트', exact: true }).click()
  await button('새 시트').click()
  await box.fill('반쯤')
  await pressAndStay('굵게')
  await pressAndStay('할 일')
  await pressAndStay('중요도')
  await pressAndStay('사이드바 접기', '사이드바 펼치기')
  expect(await box.inputValue()).toBe('반쯤')
  await button('설정').click()
  await pressAndStay('경험 기록')
})
