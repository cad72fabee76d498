// The decision box, the radar and the tags in the built pages, with an engine that the test plays.
import type { DecisionItem } from '@pelmoria/contract'
import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { type Answers, ApplicationPage } from './support/application-page'
import { COORDINATING, item } from './support/coordination-answers'
import { BUSY_OFFICE } from './support/office-page'
import { sessionView } from './support/records'
import { inRooms } from './support/room-page'

/**
 * Each test opens this page anew with its own answers, which are functions under the names of the
 * engine's methods. `called` gives the inputs that a method received, and `tell` sends the page an
 * event as the engine would. Entries written after `...COORDINATING` replace the shared ones.
 */
const app = new ApplicationPage()
const { button } = app

test('long-waiting cards are put off under the morning card and in the box, where a refusal is told', async () => {
  const page = await app.open({
    ...COORDINATING,
    'nudge.snooze': () => ({ ok: false }),
    'nudge.dismiss': () => ({ ok: true }),
    'approval.decide': () => ({ ok: false, message: '이미 답했어요' }),
  })
  // Undoing takes the dismissal back, hence `on: false`.
  await button('되돌리기').click()
  await expect.poll(() => app.called('nudge.dismiss')).toEqual([{ id: 'aside', on: false }])
  expect(await page.getByRole('list', { name: '오래 기다린 것 정리' }).getByRole('listitem').count()).toBe(2)

  await button('결정함 기다리는 것 2개').click()
  const old = page.getByRole('region', { name: '오래 기다린 것' })
  await old.getByText('가게 · 간판').waitFor()
  // `count` does not wait, so it is read only after the list's text is there. Otherwise 0 could
  // just mean that nothing is drawn yet.
  expect(await button('고쳐서 올리기').count()).toBe(0)
  // The focus moves on to the choices that take the button's place.
  await old.getByRole('button', { name: '미루기' }).press('Enter')
  // The locator matches only once this choice has the focus, so the press waits for the focus to
  // move and fails if it never does.
  await button('내일 아침').and(page.locator(':focus')).press('Enter')
  await old.getByText('바꾸지 못했어요').waitFor()
  expect(app.called('nudge.snooze')).toEqual([{ id: 'old', until: 'morning' }])
  await old.getByRole('button', { name: '거절' }).click()
  // This refusal carries a message, which is shown as it is. The refused snooze above has none, so
  // the page uses words of its own.
  await old.getByText('이미 답했어요').waitFor()
})

/** Opens the box on one project's items. */
const openBox = async (items: DecisionItem[]) => {
  // The answer reads `items` anew on every call, so a test that changes the array changes what the
  // page gets the next time it asks.
  const page = await app.open({
    ...COORDINATING,
    'nudge.list': () => ({
      at: 0,
      open: items.length,
      snooze: [],
      groups: [{ kind: 'project', projectId: 'shop', name: '가게', pm: null, items }],
    }),
    'approval.decide': () => ({ ok: true }),
  })
  await button(/^결정함/).click()
  return page
}

test('a double click does not approve the card that moves under the pointer', async () => {
  const items = [item('first', '간판', 2), item('second', '주문', 1)]
  const page = await openBox(items)
  await button('올리기').first().click()
  // The item has to go before the event is told, since the page may ask for the list as soon as it
  // hears of the change.
  items.shift()
  await app.tell({ type: 'nudge.changed' })
  await page.getByText('cp first.md').waitFor({ state: 'detached' })
  expect(await page.locator(':focus').innerText()).toContain('cp second.md')
  // The pointer still rests where the first card's button was. A click count of 2 makes this the
  // second half of a double click, now over the second card.
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  await button('거절').click()
  // The list must match in length too, so an approval of the second card by the double click would
  // fail here as an additional entry.
  await expect
    .poll(() => app.called('approval.decide'))
    .toMatchObject([
      { id: 'first', decision: 'approve' },
      { id: 'second', decision: 'decline' },
    ])
})

test('the edit of a mail reply leads to its conversation before anything is typed', async () => {
  const mail = item('mail', '답장', 1)
  const input = { accountId: 'a', messageId: 'm', body: '네', draftVersion: 1 }
  // Only the tool and its input are replaced. The rest of the approval stays as `item` made it.
  const page = await openBox([{ ...mail, approval: { ...mail.approval, tool: 'mail:reply', input } }])
  await button('고치기').click()
  await app.messageBox().waitFor()
  expect(await page.getByRole('heading', { name: '결정함' }).count()).toBe(0)
})

test('the radar opens a conversation beside it, stands still on request, and leads back to the last chat', async () => {
  // Stands in for the shell's notices, so that the sessions which the page reports as being read
  // can be looked up in the global `viewing`.
  const script = `pelmoriaShell.notices = {
    viewing: ({ sessions }) => { globalThis.viewing = sessions },
    onOpen: () => () => {},
  }`
  const answers: Answers = { ...COORDINATING, 'session.brief': () => ({ ok: true }) }
  const page = await app.openConversation(answers, { script })
  const expectViewing = () => expect.poll(() => page.evaluate('viewing'))
  // The animations counted further down need this, since a system setting for less motion would
  // stop them from the start.
  await page.emulateMedia({ reducedMotion: 'no-preference' })
  await button('레이더').click()
  await page.getByRole('button', { name: '레이더', pressed: true }).and(page.locator(':focus')).waitFor()
  const point = button('주문 · 가게 · AI 일하는 중')
  await point.press('Enter')
  await page.getByRole('region', { name: '가게 · 주문' }).waitFor()
  await expect.poll(() => app.called('session.brief')).toEqual([{ key: '주문' }])
  await expectViewing().toEqual(['주문']) // no notice interrupts what the person reads
  // A second key on the same point ends the viewing that Enter began, and the click after it
  // starts it again.
  await point.press('Space')
  await expectViewing().toEqual([])
  await point.click()
  // Typed to the page and not to a field, so the text arrives only if the click on the point moved
  // the focus into the message box.
  await page.keyboard.type('그 주문 말인데')
  expect(await app.messageBox().inputValue()).toBe('그 주문 말인데')
  await button('가게 패널 닫기').click()
  await page.locator('main:focus').waitFor() // no control, which the next blank would press

  await button('보관').click()
  await page.getByText('보관하지 못했어요').waitFor()
  expect(app.called('session.archive')).toEqual([{ key: '작년 결산', archived: true }])

  // Counts the animations of the radar and of everything inside it. `getAnimations` lists paused
  // ones too, so 0 means that they are gone and not merely halted.
  const countAnimations = () =>
    page.evaluate(`document.querySelector('.radar').getAnimations({ subtree: true }).length`)
  // The first toggle sets the attribute and the second removes it, after which the animations must
  // be back.
  await page.evaluate(`document.documentElement.toggleAttribute('data-off-screen')`)
  await expect.poll(countAnimations).toBe(0)
  await page.evaluate(`document.documentElement.toggleAttribute('data-off-screen')`)
  expect(await countAnimations()).toBeGreaterThan(0)
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await expect.poll(countAnimations).toBe(0)

  await button('대화').click()
  await page.getByRole('region', { name: '가게', exact: true }).waitFor()
  await button('레이더').click()
  await point.waitFor()
  // The last chat is removed while the radar covers it, so the way back has to lead to another
  // conversation.
  await app.tell({ type: 'session.removed', key: 's1' })
  await button('대화').click()
  await page.getByRole('region', { name: '타모', exact: true }).waitFor()
})

test('the archive of a year draws the conversations that come into sight', async () => {
  const sessions = Array.from({ length: 300 }, (_, i) =>
    sessionView({ key: `old${i}`, projectId: 'shop', title: `대화 ${i}`, updatedAt: 1, archivedAt: 2 }),
  )
  // Answers for one project only. If every project returned the same 300, the final count would
  // not be 300.
  const ofShop: Answers['session.list'] = ({ projectId }) => ({
    sessions: projectId === 'shop' ? sessions : [],
  })
  await app.open({ ...COORDINATING, 'session.list': ofShop })
  await button('레이더').click()
  await button(/^보관함/).click()
  const rows = button('되돌리기')
  await rows.last().waitFor()
  expect(await rows.count()).toBeLessThanOrEqual(100)
  // Each poll brings the last drawn row into sight, which makes the page draw more. Every row has
  // one button for restoring, so the buttons count the rows, from at most 100 up to 300.
  const scrolledCount = async () => {
    await rows.last().scrollIntoViewIfNeeded()
    return rows.count()
  }
  await expect.poll(scrolledCount).toBe(300)
})

test("beside a conversation the radar's labels stay readable, and the team chat's button clear of the composer", async () => {
  const page = await app.openConversation({ ...COORDINATING, ...inRooms(app) })
  // Without motion, no animation shifts the boxes while they are measured.
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await button('레이더').click()
  await button('메뉴 · 가게 · 나를 기다림').press('Enter')
  // An element that is not visible has no box. Every comparison with NaN is false, so a missing
  // element fails the check instead of passing it.
  const boxOf = async (locator: Locator) =>
    (await locator.boundingBox()) ?? { x: NaN, width: NaN, height: NaN }
  const title = page.locator('.radar-label').getByText('주문')
  await expect.poll(async () => (await boxOf(title)).height).toBeGreaterThan(15)
  const [send, team] = [await boxOf(button('보내기')), await boxOf(button(/^팀 채팅/))]
  // The right edge of the send button must lie left of the team button: at x 600 and 40 wide, the
  // team button must begin beyond 640.
  expect(send.x + send.width).toBeLessThan(team.x)

  // A handoff removes the conversation's point from the radar, but keeps the text that is being written.
  await app.messageBox().fill('가격은')
  const handedOver = sessionView({ title: '메뉴', handoff: { state: 'done', to: '주문' } })
  await app.tell({ type: 'session.changed', session: handedOver })
  await button(/^메뉴 · 가게/).waitFor({ state: 'detached' })
  expect(await app.messageBox().inputValue()).toBe('가격은')
})

test('signing in opens the lounge of the office that is on screen', async () => {
  const answers = inRooms(app)
  const signedOut = { userId: null, pcId: null }
  const page = await app.open({ ...answers, 'office.view': () => BUSY_OFFICE, 'rooms.me': () => signedOut })
  await button(/^오피스/).click()
  const room = (name: string) => page.getByRole('region', { name })
  await room('내 노트북').waitFor()
  // Changed before the event, so that a page which asks again on hearing it already gets the
  // signed-in person.
  app.answers['rooms.me'] = answers['rooms.me']
  await app.tell({
    type: 'auth.changed',
    status: { signedIn: true, email: 'ann@bakery.example', userId: 'ann' },
  })
  await room('라운지 · 팀 방').waitFor()
})

test("the manager's seat is given and taken in the sidebar", async () => {
  await app.openConversation(COORDINATING)
  // The first button gives the seat to s1, and the second empties it, which is sent as a null key.
  for (const name of ['PM 자리로 정하기: 메뉴', /^PM 끄기: 살림/]) await button(name).press('Enter')
  await expect
    .poll(() => app.called('project.setPm'))
    .toEqual([
      { projectId: 'shop', sessionKey: 's1' },
      { projectId: 'shop', sessionKey: null },
    ])
})

test('the menus of "#" and "@" work from the keyboard, and their tags go with the message', async () => {
  const page = await app.openConversation({
    ...COORDINATING,
    'session.send': () => ({ messageId: 'm', files: 0 }),
  })
  const box = app.messageBox()
  const press = async (...keys: string[]) => {
    for (const key of keys) await box.press(key)
  }
  await page.getByRole('region', { name: '가게', exact: true }).waitFor()
  await box.fill('#')
  // The conversation's own project, 가게, is not among the choices.
  await expect
    .poll(() => page.getByRole('option').allTextContents())
    .toEqual(['#장부/장부', '#홈페이지/홈페이지'])
  await press('Escape')
  // "#홈" would match 홈페이지, but a menu closed with Escape stays closed while the same tag is
  // written on.
  await page.keyboard.insertText('홈')
  expect(await page.getByRole('listbox').count()).toBe(0)
  // The two Backspaces remove 홈 and "#", and a new "#" opens the menu again. ArrowUp goes from the
  // first entry round to the last, 홈페이지, which Tab picks. "@" then opens the menu of computers.
  await press('Backspace', 'Backspace', '#', 'ArrowUp', 'Tab', '@')
  const computer = page.getByRole('option', { name: /^@계산대/ })
  await computer.click()
  await press('Control+z') // Undo restores the "@".
  await computer.click()
  // A computer that is switched off cannot be picked, so Enter sends.
  await press('@', 'ArrowDown', 'Enter')
  // Picked tags are sent twice, as text and in their own lists, where a project appears by its id.
  // The last "@" was not picked, so it stays plain text and adds no computer.
  await expect
    .poll(() => app.called('session.send'))
    .toEqual([{ key: 's1', text: '#홈페이지 @계산대 @', projects: ['site'], computers: ['계산대'] }])
})
