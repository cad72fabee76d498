// The message box that is there before the application has loaded.
import { expect, test } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { MODS, modAnswers } from './support/mod-answers'

const app = new ApplicationPage()

const AS_AFTER_A_CHAT = `
  globalThis.pelmoriaMainWindow = true
  localStorage.setItem('pelmoria.first-screen', '')`

test.each<[what: string, text: string, held: boolean, sent: boolean]>([
  ['sends a message', '안녕', false, true],
  ['sends no draft if the key was held down before', '안녕', true, false],
  ['sends no command, whose text only the chat knows', '/정리', false, false],
])('Enter before there is a chat %s', async (_, text, held, sent) => {
  let finishCheck = () => {}
  const check = new Promise<void>((resolve) => {
    finishCheck = resolve
  })
  const page = await app.open(
    {
      ...modAnswers([MODS.command]),
      'setup.status': () => check.then(() => ({ ready: true, items: [], login: 'done' })),
      'zun.send': () => ({ messageId: 'sent', files: 0 }),
    },
    { newPc: true, script: AS_AFTER_A_CHAT },
  )
  await page.locator('#composer:focus').fill(text)
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Enter', autoRepeat: held })
  finishCheck()

  await page.locator('[data-composer] textarea').waitFor()
  await expect.poll(() => app.messageBox().inputValue()).toBe(sent ? '' : text)
  await expect.poll(() => app.called('zun.send')).toEqual(sent ? [{ text }] : [])
})

test('what an earlier version left unsent waits in the first message box, and goes with its conversation', async () => {
  const text = '"내일" 봬요\n🥐'
  const left = { 'pelmoria.draft.0:zun': text, 'pelmoria.draft.0:s1': '가게에서 봬요' }
  let finishCheck = () => {}
  const check = new Promise<void>((resolve) => {
    finishCheck = resolve
  })
  const page = await app.open(
    { 'setup.status': () => check.then(() => ({ ready: true, items: [], login: 'done' })) },
    { newPc: true, script: `${AS_AFTER_A_CHAT}\nObject.assign(localStorage, ${JSON.stringify(left)})` },
  )
  expect(await page.locator('#composer:focus').inputValue()).toBe(text)
  finishCheck()
  await page.locator('[data-composer] textarea').waitFor()
  expect(await app.messageBox().inputValue()).toBe(text)

  const stored = () => page.evaluate('Object.values(localStorage).join()')
  expect(await stored()).toContain('가게에서')
  await app.tell({ type: 'session.removed', key: 's1' })
  await expect.poll(stored).not.toContain('가게에서')
})
