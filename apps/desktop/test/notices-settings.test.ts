// The notices section of the settings, with a shell that cannot store a change.
import { expect, test } from 'vitest'
import { ApplicationPage } from './support/application-page'

const app = new ApplicationPage()

const NOTICES = `pelmoriaShell.notices = {
  settings: async () => ({ rooms: true, waits: true, popup: false, blocked: true }),
  set: () => new Promise((_, reject) => (globalThis.failChange = reject)),
  viewing: () => {},
  onOpen: () => () => {},
}`

test('blocked notices are told, and a switch that was not stored goes back', async () => {
  const page = await app.open()
  await page.evaluate(`void (${NOTICES})`)
  await app.button(/사용 중/).click()
  await page.getByRole('status').getByText('컴퓨터가 알림을 막고 있어요.').waitFor()

  const waits = page.getByRole('switch', { name: '내 답이 필요할 때 알림' })
  await waits.uncheck()
  await page.evaluate('failChange(new Error())')
  await expect.poll(() => waits.isChecked()).toBe(true)
})
