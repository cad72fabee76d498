// The person picks elements of the application's own window and adds them to a message. The engine is simulated.
import { expect, test } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { message } from './support/records'

/**
 * The tests share this one page helper, so answers set and calls recorded through it are visible
 * in the whole file.
 */
const app = new ApplicationPage()
const { button, called, messageBox } = app

const PICK = 'pelmoria 화면 요소 선택'
const IMAGE = { mediaType: 'image/png', data: 'AAAA' }

/**
 * Sending starts out failing, until a test puts another answer into `app.answers`. The capture
 * argument is source text that becomes the body of an async arrow function: a parenthesised object
 * is returned as the picture, a block can throw instead.
 */
const open = async (capture: string) => {
  const page = await app.open({ 'session.send': () => Promise.reject(new Error('디스크가 가득 찼어요')) })
  await page.evaluate(
    `pelmoriaShell.selfPick = { allowed: async () => true, capture: async () => ${capture} }`,
  )
  await button('가게').click()
  await button(/^메뉴( |$)/).click()
  return page
}
const chips = () => app.page.getByRole('list', { name: '첨부한 요소' }).getByRole('listitem')
const overlay = () => app.page.getByRole('dialog', { name: PICK })

const pick = async (selector: string) => {
  await button(PICK).click()
  await overlay().waitFor()
  // The overlay lies over the page, so `force` skips Playwright's check that the element itself
  // would receive the click.
  await app.page.click(selector, { force: true, position: { x: 4, y: 4 } })
  await overlay().waitFor({ state: 'detached' })
}

test('a picked element goes with a message without words, and comes back when that fails', async () => {
  const page = await open(`(${JSON.stringify(IMAGE)})`)
  await pick('#composer')
  await pick('h1')
  await button(/^<h1>.* · pelmoria 빼기$/).click()
  expect(await chips().allTextContents()).toEqual(['<textarea>· pelmoria'])

  await messageBox().press('Enter')
  await page.getByText('디스크가 가득 찼어요').waitFor()
  await expect.poll(() => chips().count()).toBe(1)
  // The chip that came back is sent again, this time with success, so the chips must then be gone.
  app.answers['session.send'] = () => ({ messageId: 'm', files: 0 })
  await messageBox().press('Enter')
  await expect.poll(() => called('session.send').length).toBe(2)
  expect(await chips().count()).toBe(0)

  // Index 0 holds the failed attempt, index 1 the repeated one.
  const { key, text, images } = called('session.send')[1] as { key: string; text: string; images: unknown }
  expect(images).toEqual([IMAGE])
  expect(text).toMatch(/^이 요소를 봐 주세요\.\n\n\[선택한 요소\] pelmoria 화면에서 /)
  expect(text).toContain('> textarea#composer[aria-label="메시지 입력"].field-sizing-content.basis-full\n')

  await app.tell({ type: 'message', sessionKey: key, message: message({ role: 'user', text }) })
  await page.getByText('이 요소를 봐 주세요.').waitFor()
  // The details of the element are in the sent text, but stay folded until the attachment button
  // is pressed.
  expect(await page.getByText('선택자: ').isVisible()).toBe(false)
  await button('요소 1개 첨부').click()
  await page.getByText('선택자: ').waitFor()
})

test('Escape picks nothing; a pick has no password, and does without a refused picture', async () => {
  const page = await open('{ throw new Error("forbidden") }')
  await button(PICK).click()
  await overlay().waitFor()
  await page.keyboard.press('Escape')
  await overlay().waitFor({ state: 'detached' })
  expect(await chips().count()).toBe(0)

  // The paragraph has 9 pixels of padding, so the click at 4, 4 meets the paragraph and not the
  // input in it. The value is set as `defaultValue` because that writes the attribute, which would
  // show up in copied markup.
  await page.evaluate(`{
    const key = Object.assign(document.createElement('p'), { id: 'key', style: 'position:fixed;top:99px;padding:9px' })
    key.append(Object.assign(document.createElement('input'), { type: 'password', defaultValue: 'salt' }))
    document.body.append(key)
  }`)
  await pick('#key')
  await messageBox().press('Enter')
  // The expected record names no images: the refused capture must not stop the message.
  await expect
    .poll(() => called('session.send'))
    .toEqual([{ key: expect.any(String), text: expect.stringMatching(/<input type="password"(?!.*salt)/) }])
})
