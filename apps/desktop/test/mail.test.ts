// The mail tab, with a simulated engine.
import type { MailThreadMessage } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { type Answers, ApplicationPage } from './support/application-page'
import {
  draftMessage,
  MAIL_ACCOUNTS,
  MAIL_ANSWERS,
  mailItem,
  mailMessage,
  openMailTab,
} from './support/mail-page'
import { openOtherPc, tellConnection } from './support/other-pc-page'

const app = new ApplicationPage()
/**
 * Opens the tab, then the thread with these messages. The array is read anew at each call, so a
 * test that pushes to it later changes what the next reading returns.
 */
const open = async (messages: MailThreadMessage[]) => {
  const page = await openMailTab(app)
  app.answers['mailbox.thread'] = (thread) => ({ thread: { ...thread, subject: '밀가루', messages } })
  const openThread = () => app.button(/밀가루 단가 안내/).click()
  await openThread()
  return { page, openThread, body: page.getByLabel('본문') }
}

test('a reply whose thread is left while it saves becomes one draft', async () => {
  const messages = [mailMessage({})]
  const { page, openThread, body } = await open(messages)
  // Does nothing until the page asks to save; each request then puts its own answer here, so
  // `saved()` must come after the press on '저장'.
  let saved = () => {}
  app.answers['mailbox.saveDraft'] = () =>
    new Promise((resolve) => {
      saved = () => resolve({ draftId: 'new' })
    })
  await app.button('답장 쓰기').click()
  await body.fill('네, 알겠습니다.')
  await app.button('저장').click()
  // Leaves while the save is still unanswered. The composer that opens next must know of it, or a
  // second press would make a second draft.
  await app.button('목록으로').click()
  await openThread()
  await page.getByRole('button', { name: '저장하는 중' }).waitFor()
  expect(await body.inputValue()).toBe('네, 알겠습니다.')
  // The draft is in the thread before the save is answered, under the id of that answer, so a
  // reading after the save finds it.
  messages.push(draftMessage('new', { text: '네, 알겠습니다.', editable: true }))
  saved()
  await page.getByText('저장했어요').waitFor()
  await app.button('고치기').waitFor()
  // The composer has given way to the saved draft; were it still open, the same text would stand
  // there twice.
  expect(await body.count()).toBe(0)
  expect(app.called('mailbox.saveDraft')).toHaveLength(1)
  await app.button('고치기').click()
  expect(await page.getByText('저장했어요').count()).toBe(0)
})

test('what is written in one draft does not get into another of the same thread', async () => {
  // The text doubles as the id, so each draft can be told by what its field holds.
  const drafts = ['첫째', '둘째'].map((text) => draftMessage(text, { text, editable: true }))
  const { body } = await open([mailMessage({}), ...drafts])
  await app.button('고치기').first().click()
  await body.fill('첫째를 고쳤어요')
  // No `first()` here: the draft being edited has no '고치기' button, so the only one left belongs to
  // the second draft.
  await app.button('고치기').click()
  expect(await body.inputValue()).toBe('둘째')
  await app.button('취소').click()
  // Going over to the second draft was not a cancel, so the unsaved words of the first are still
  // there.
  await app.button('고치기').first().click()
  expect(await body.inputValue()).toBe('첫째를 고쳤어요')
  // A cancel does drop the words, but '되돌리기' brings them back.
  await app.button('취소').click()
  await app.button('되돌리기').click()
  expect(await body.inputValue()).toBe('첫째를 고쳤어요')
})

test('a mail that is being written outlasts the window', async () => {
  const { page, openThread, body } = await open([mailMessage({})])
  await app.button('답장 쓰기').click()
  await body.fill('네, 그 값에 200포대')
  await page
    .locator('input[type=file]')
    .last()
    .setInputFiles({ name: '주문서.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF') })
  // Waits until the file is attached; a reload before that would leave nothing to tell of.
  await page.getByText('주문서.pdf').waitFor()
  // The reload drops all that the page holds in memory. The text has to come back from the
  // browser's storage; of the file only the name can, hence the request to attach it again.
  await page.reload()
  await app.button('가게').click()
  await app.button(/^메뉴( |$)/).click()
  await page.getByRole('tab', { name: '메일' }).click()
  // Types as soon as the mail's text field has the focus.
  await page.evaluate(`new MutationObserver((_, observer) => {
    if (document.activeElement?.ariaLabel !== '본문') return
    observer.disconnect()
    for (const letter of ' 주') document.execCommand('insertText', false, letter)
  }).observe(document, { subtree: true, childList: true })`)
  // The observer types ' 주' in the moment the field gets the focus, and '세요' follows from the
  // keyboard. The text is whole only if the kept words are in place by then, with the cursor at
  // their end.
  await openThread()
  await body.waitFor()
  await page.keyboard.type('세요')
  expect(await body.inputValue()).toBe('네, 그 값에 200포대 주세요')
  await page.getByText('다시 붙여 주세요: 주문서.pdf').waitFor()

  await app.button('취소').click()
  // A cancelled mail must leave nothing behind in the storage.
  expect(await page.evaluate('Object.keys(localStorage).filter((key) => key.includes("mail"))')).toEqual([])
})

test('a save over a draft that changed meanwhile is told, and done only by a press on that warning', async () => {
  const { page, body } = await open([mailMessage({}), draftMessage('mine', { editable: true })])
  // Reports a conflict only when the request names a `messageId`. The press on the warning must
  // therefore save without one, while a save that should be checked names it.
  const refuseOnce: Answers['mailbox.saveDraft'] = ({ messageId }) => ({
    draftId: 'mine',
    ...(messageId && { conflict: true }),
  })
  app.answers['mailbox.saveDraft'] = refuseOnce
  const warning = page.getByText('다시 저장하면 새 내용을 덮어써요')
  await app.button('고치기').click()
  await body.fill('내 글')
  await app.button('저장').click()
  await warning.waitFor()
  // The spaces matter: if the focus were on the button, a space would press it and save over the
  // other draft. The text and the single call show that the field kept the focus.
  await page.keyboard.type(' a b')
  expect(await body.inputValue()).toBe('내 글 a b')
  expect(app.called('mailbox.saveDraft')).toHaveLength(1)

  // Another message takes the place of the warning, so the next save warns again.
  app.answers['mailbox.saveDraft'] = () => Promise.reject(new Error('연결이 끊겼어요'))
  await app.button('저장').click()
  await page.getByText('연결이 끊겼어요').waitFor()
  app.answers['mailbox.saveDraft'] = refuseOnce
  // The warning was no longer in sight, so this press may not count as consent to overwrite; it
  // gets the warning again.
  await app.button('저장').click()
  await warning.waitFor()
  await app.button('저장').click()
  await page.getByText('저장했어요').waitFor()
  // With the mail's composer closed after the save, the keys go to the chat's message box.
  await page.keyboard.type('c d')
  expect(await app.messageBox().inputValue()).toBe('c d')
})

test('whoever attaches files writes on, and "저장" stays clear of the team chat', async () => {
  // Nine messages make the thread long, so the reply's buttons end up low in the window, where the
  // chat could cover them.
  const { page, body } = await open(Array.from({ length: 9 }, (_, at) => mailMessage({ id: `m${at}` })))
  await app.button('답장 쓰기').click()
  // Starts to listen before the press, because the event may come before the click returns.
  const picker = page.waitForEvent('filechooser')
  await app.button('파일 붙이기').click()
  await (await picker).setFiles(
    ['1', '2', '3'].map((name) => ({ name, mimeType: '', buffer: Buffer.from('-') })),
  )
  // Taking a file off removes the button that was just pressed; the focus must go to the text, or
  // the keys typed next are lost.
  await app.button('3 떼기').click()
  await page.keyboard.type('See files')
  expect(await body.inputValue()).toBe('See files')
  // The value of the last expression is the result: whether a point 8 pixels inside the button's
  // lower right corner hits the button and not something lying over it.
  const corner = `{
    const button = document.querySelector('form [type=submit]:not([aria-label])')
    const { right, bottom } = button.getBoundingClientRect()
    button.contains(document.elementFromPoint(right - 8, bottom - 8))
  }`
  await expect.poll(() => page.evaluate(corner)).toBe(true)
})

test('whoever looks into mail while writing a message or an answer writes on', async () => {
  const { page, openThread, body } = await open([mailMessage({}), mailMessage({ id: 'm2' })])
  await app.messageBox().fill('이 메일에 ')
  // Leaving and opening the thread each add 'a ' to the message, so neither step may take the
  // focus from it.
  for (const press of [() => app.button('목록으로').click(), openThread]) {
    await press()
    await page.keyboard.type('a ')
  }
  expect(await app.messageBox().inputValue()).toBe('이 메일에 a a ')

  await app.button('답장 쓰기').click()
  await body.fill('네, ')
  // A press inside an earlier message must leave the focus in the answer.
  await page.getByRole('article').first().getByRole('button').click()
  await page.keyboard.type('200 ')
  expect(await body.inputValue()).toBe('네, 200 ')
  // With the answer gone, the focus returns to the message that was begun before it.
  await app.button('취소').click()
  await page.keyboard.type('b c')
  expect(await app.messageBox().inputValue()).toBe('이 메일에 a a b c')
})

test('a double click takes one file off a mail, not also the next one', async () => {
  const attachments = ['견적서.pdf', '계약서.pdf'].map((name) => ({
    partId: name,
    name,
    size: 1,
    mimeType: '',
  }))
  const { page } = await open([draftMessage('mine', { editable: true, attachments })])
  await app.button('고치기').click()
  // After the first click the next file moves up under the pointer, so the second click would take
  // that one off too.
  await app.button('견적서.pdf 떼기').dblclick({ delay: 30 })
  // First waits until one file is gone; only then does the count say that the other one stayed.
  await app.button('견적서.pdf 떼기').waitFor({ state: 'detached' })
  await app.button('계약서.pdf 떼기').waitFor()
  expect(await page.getByRole('button', { name: /떼기/ }).count()).toBe(1)
})

test('a mail that could not be saved or sent is told of where its thread has been left', async () => {
  const { page, openThread, body } = await open([mailMessage({}), draftMessage('mine', { editable: true })])
  // Sending and saving share this variable, and each request replaces it, so `fail()` rejects the
  // latest one.
  let fail = () => {}
  const failing = () =>
    new Promise<never>((_, reject) => {
      fail = () => reject(new Error('연결이 끊겼어요'))
    })
  Object.assign(app.answers, { 'mailbox.saveDraft': failing, 'mailbox.sendDraft': failing })
  await page.getByRole('article').getByRole('button', { name: '보내기' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: '보내기' }).click()
  // Left before the failure arrives, so the page has to tell of it outside the thread and name the
  // mail by its subject.
  await app.button('목록으로').click()
  fail()
  await page.getByRole('alert').getByText("'밀가루 단가 안내' 메일을 보내지 못했어요").waitFor()
  // Clears the first alert, so that the next one found is surely that of the failed save.
  await app.button('닫기').click()

  await openThread()
  await app.button('고치기').click()
  await body.fill('내 글')
  await app.button('저장').click()
  await app.button('목록으로').click()
  fail()
  await page.getByRole('alert').getByText("'밀가루 단가 안내'에 저장하지 못한 내용이 있어요").waitFor()
})

test('a double click does not remove a draft unasked, though the question scrolls under the pointer', async () => {
  // Fourteen messages before the draft make the thread long enough to scroll.
  const earlier = Array.from({ length: 14 }, (_, at) => mailMessage({ id: `m${at}` }))
  await open([...earlier, draftMessage('mine', { editable: true })])
  await app.button('지우기').scrollIntoViewIfNeeded()
  // Puts the end of the draft at the lower edge of the window, so a question that opens there
  // needs room and shifts what is under the pointer between the two clicks.
  await app.button('지우기').evaluate((button) => button.closest('article')?.scrollIntoView({ block: 'end' }))
  await app.button('지우기').dblclick({ delay: 60, position: { x: 20, y: 6 } })
  // A '취소' button to press shows that the question was open, and the empty list that the second
  // click did not answer it.
  await app.button('취소').click()
  expect(app.called('mailbox.deleteDraft')).toEqual([])
})

test('an emptied search field lists all mail again', async () => {
  const page = await openMailTab(app)
  const search = page.getByPlaceholder('Gmail 검색')
  await search.fill('정산')
  await search.press('Enter')
  await expect.poll(() => app.called('mailbox.list').at(-1)).toMatchObject({ query: '정산' })
  // No Enter this time: emptying the field alone has to ask for the whole list.
  await search.fill('')
  await expect.poll(() => app.called('mailbox.list').at(-1)).toMatchObject({ query: '' })
})

test("a mail of today gets its date when the day ends, where its bare time would pass for the next day's", async () => {
  const date = new Date()
  const page = await app.openConversation({
    'mailbox.accounts': () => ({ accounts: MAIL_ACCOUNTS }),
    'mailbox.list': () => ({ items: [mailItem({ date: +date })], failed: [], next: {} }),
  })
  // Installed before the mail tab opens, so that the timers the tab sets follow the simulated
  // clock.
  await page.clock.install()
  await page.getByRole('tab', { name: '메일' }).click()
  // The bare time, such as '14:05', is how a mail of today is dated in the list.
  const time = page.getByText(date.toTimeString().slice(0, 5), { exact: true })
  await time.waitFor()
  // A full day on, the clock shows the same time again, so an unchanged '14:05' would look like a
  // mail of the new day.
  await page.clock.fastForward('24:00:00')
  await time.waitFor({ state: 'detached' })
})

test("a thread of another PC's mail stays open, and is read again, when a lost line comes back", async () => {
  const page = await openOtherPc(app, MAIL_ANSWERS)
  await page.getByRole('tab', { name: '메일' }).click()
  await app
    .button(/밀가루 단가 안내/)
    .first()
    .click()
  await app.button('목록으로').waitFor()
  await tellConnection(app, 'reconnecting')
  // The break must be seen on the page before the line is mended, or the two events could pass as
  // no change at all.
  await page.getByText('다시 연결 중…').first().waitFor()
  await tellConnection(app, 'connected')
  // One reading came from opening the thread, the second from the mended line.
  await expect.poll(() => app.called('mailbox.thread').length).toBe(2)
  expect(await app.button('목록으로').isVisible()).toBe(true)
})

test("another PC's mail stays listed while it is read again over a mended line", async () => {
  const page = await openOtherPc(app, MAIL_ANSWERS)
  await page.getByRole('tab', { name: '메일' }).click()
  const entry = app.button(/밀가루 단가 안내/).first()
  await entry.waitFor()
  // The second reading never gets an answer, so whatever is listed from here on comes from the
  // first.
  app.answers['mailbox.list'] = () => new Promise(() => {})
  await tellConnection(app, 'reconnecting')
  await page.getByText('다시 연결 중…').first().waitFor()
  await tellConnection(app, 'connected')
  // Makes sure that the second reading has begun; before that, the entry would be visible in any
  // case.
  await expect.poll(() => app.called('mailbox.list').length).toBe(2)
  expect(await entry.isVisible()).toBe(true)
})
