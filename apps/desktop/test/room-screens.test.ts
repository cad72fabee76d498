// The room screens with late answers and repeated presses.
import { type AuthStatus, ROOM_SERVER_DOWN, type Room } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { openWithOtherPcs, pickPc } from './support/other-pc-page'
import { projectView } from './support/records'
import {
  BAKERY,
  inRooms,
  MINUTES,
  openRoom,
  openTeamChat,
  PROJECT_ROOM,
  reopenRoom,
} from './support/room-page'

/**
 * All tests share this helper. Each opens the page anew with its own answers, and `app.answers`
 * can be changed while a test runs.
 */
const app = new ApplicationPage()

/** Resolves once the page has drawn what it received. */
const DRAWN = "pelmoria.call('project.list', {}).then(() => new Promise(requestAnimationFrame))"

/** Stands in for the desktop's notices: stores what is on screen, and lets the test press a notice. */
const NOTICES = `pelmoriaShell.notices = {
  viewing: (viewing) => { globalThis.viewing = viewing },
  onOpen: (listener) => ((globalThis.pressNotice = listener), () => {}),
}`

/** A function of the room server whose calls stay pending until the test answers them. */
const deferredFunction = <Answer>() => {
  // Calls are kept in order of arrival, and `answer` addresses them by that index. So a test can
  // answer a later call before an earlier one, or count how often the page asked.
  const calls: { args: object; answer: (answer: Answer) => void }[] = []
  return {
    calls,
    fn: (args: object) => new Promise<Answer>((answer) => calls.push({ args, answer })),
    /** Returns once the page has drawn the answer. */
    answer: async (index: number, answer: Answer) => {
      // The press that causes the call may have only just happened, so this waits for the call to
      // arrive before it resolves it.
      await expect.poll(() => calls[index]).toBeDefined()
      calls[index]?.answer(answer)
      await app.page.evaluate(DRAWN)
    },
  }
}

test('a list shows while the next is on its way, never replaces a newer one, and Enter pressed twice makes one room', async () => {
  const [list, create] = [deferredFunction<Room[]>(), deferredFunction<Room>()]
  const page = await openTeamChat(app, { room_list: list.fn, room_create: create.fn })
  // Opening the chat asked for the list once, so the two notices bring the count to 2 and then 3.
  // Waiting after each keeps the page from answering both with a single request.
  for (const asked of [2, 3]) {
    await app.tell({ type: 'rooms.changed', roomId: null, what: 'rooms' })
    await expect.poll(() => list.calls).toHaveLength(asked)
  }
  // The second request is answered while the third is still pending, and its list must show at
  // once. The answer to the first comes after that and is older, so 빵집 must not appear.
  await list.answer(1, [PROJECT_ROOM])
  await list.answer(0, [BAKERY])
  await page.getByText('GitHub team/shop').waitFor()
  expect(await app.button(/^빵집/).count()).toBe(0)

  await app.button('방 만들기').click()
  await page.getByLabel('방 이름').fill('빵집')
  await page.keyboard.press('Enter')
  // The second Enter comes while the first request is still unanswered, so the form has to ignore
  // it by itself.
  await page.keyboard.press('Enter')
  await create.answer(0, BAKERY)
  await page.getByRole('heading', { name: '빵집' }).waitFor()
  expect(create.calls).toHaveLength(1)
})

test('a room that was made stays in the list when the person has opened another meanwhile', async () => {
  const create = deferredFunction<Room>()
  const page = await openTeamChat(app, { room_create: create.fn })
  await app.button('방 만들기').click()
  await page.getByLabel('방 이름').fill('가게')
  await page.keyboard.press('Enter')
  await expect.poll(() => create.calls).toHaveLength(1)
  await app.button(/^빵집/).click()
  // The new room arrives when 빵집 is already open. The heading must still name the room that the
  // person chose last.
  await create.answer(0, PROJECT_ROOM)
  expect(await page.getByRole('dialog').getByRole('heading', { level: 2 }).innerText()).toBe('빵집')
})

test('who leaves a room and goes on to a conversation stays there when the answer comes', async () => {
  const leave = deferredFunction<null>()
  const page = await openRoom(app, { room_leave: leave.fn })
  await app.button('나가기').click()
  await page.getByRole('dialog').getByRole('button', { name: '나가기' }).click()
  await expect.poll(() => leave.calls).toHaveLength(1)
  await app.button('가게').click()
  // The pattern accepts the name alone or followed by a space, but not a longer word that begins
  // the same way.
  await app.button(/^메뉴( |$)/).click()
  await app.messageBox().fill('쓰던 말')
  // The answer belongs to a screen that the person has already left. It must neither take them
  // away from the conversation nor empty its message box.
  await leave.answer(0, null)
  expect(await app.messageBox().inputValue()).toBe('쓰던 말')
})

test("the panel opens the project's room, unless the person has opened another meanwhile", async () => {
  const project = deferredFunction<Room>()
  const page = await app.openConversation({
    ...inRooms(app, { project_room: project.fn }),
    'project.list': () => ({ projects: [projectView({ github: { repo: 'team/shop', branch: null } })] }),
  })
  const title = page.getByRole('dialog').getByRole('heading', { level: 2 })
  await app.button('팀 채팅 · 읽지 않은 방 1개').click()
  await app.button(/^빵집/).click()
  // The request started when the panel opened, but the person picked a room before its answer
  // came, so the answer must not switch rooms.
  await project.answer(0, PROJECT_ROOM)
  expect(await title.innerText()).toBe('빵집')

  const box = page.getByRole('dialog').getByRole('textbox', { name: '메시지 입력' })
  await box.fill('쓰던 말')
  await app.button('방 목록').click()
  await page.keyboard.press('Escape')
  // The name is either '팀 채팅' alone or goes on with ' ·' and the unread count. The pattern leaves
  // out '팀 채팅 닫기', which begins the same way.
  await app.button(/^팀 채팅( ·|$)/).click()
  // This time the panel was closed from the list and no room has been picked since, so the answer
  // does open the project's room. Index 1 is the request made by opening the panel again.
  await project.answer(1, PROJECT_ROOM)
  await expect.poll(() => title.innerText()).toBe('가게')

  await app.button('방 목록').click()
  await app.button(/^빵집/).click()
  // The draft belongs to 빵집 and has to outlast the closing of the panel and the visit to another
  // room.
  expect(await box.inputValue()).toBe('쓰던 말')

  // Closing the panel while 빵집 is open ends that choice. After opening it again, the third request
  // may lead to the project's room once more.
  await app.button('팀 채팅 닫기').first().click()
  await app.button(/^팀 채팅( ·|$)/).click()
  await project.answer(2, PROJECT_ROOM)
  await expect.poll(() => title.innerText()).toBe('가게')
})

test("the project's room takes no keys from a conversation in which the person writes as it opens", async () => {
  const project = deferredFunction<Room>()
  const page = await app.openConversation({
    ...inRooms(app, { project_room: project.fn }),
    'project.list': () => ({ projects: [projectView({ github: { repo: 'team/shop', branch: null } })] }),
  })
  await app.button(/^팀 채팅/).click()
  await app.messageBox().click()
  await page.keyboard.type('내일 ')
  await project.answer(0, PROJECT_ROOM)
  await page.getByRole('dialog').getByRole('textbox').waitFor()
  // Typed without another click after the room has appeared. If the room's own box had taken the
  // focus, the second half of the sentence would end up there.
  await page.keyboard.type('봐요')
  // The room now has a message box too. The one of the conversation comes first in the document.
  expect(await app.messageBox().first().inputValue()).toBe('내일 봐요')
})

test('Escape closes the team chat, but not over the name of a new room', async () => {
  const page = await app.openConversation({ ...inRooms(app, {}) })
  await app.button(/^팀 채팅( ·|$)/).click()
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await app.button(/^팀 채팅( ·|$)/).click()
  await page.getByRole('dialog').getByRole('button', { name: '방 만들기' }).click()
  await page.keyboard.type('새 방')
  await page.keyboard.press('Escape')
  // Escape must neither close the dialog nor clear the field, or the name typed so far would be
  // lost.
  expect(await page.getByRole('dialog').getByRole('textbox').first().inputValue()).toBe('새 방')
})

const SEOYEON = { userId: 'seoyeon', name: '서연' }
/**
 * The room itself is named '1:1', but the list shows it under the name in `dm`. That is why the
 * tests look for a button that begins with 서연.
 */
const ONE_TO_ONE: Room = { id: 'dm', name: '1:1', dm: SEOYEON, members: 2 }

// Each case names the control that is pressed and the field that must then have the focus. The
// rooms and the forms open in the same panel but focus different fields.
test.each([
  ['a room', /^빵집/, '메시지 입력'],
  ['a one-to-one room', /^서연/, '메시지 입력'],
  ['the form of a new room', '방 만들기', '방 이름'],
  ['the form of an invitation', '초대 링크로 들어가기', '초대 링크를 붙여 넣어요'],
])('%s that is opened beside a begun message gets the keys', async (_, control, field) => {
  const page = await app.openConversation(
    inRooms(app, {
      room_list: () => [BAKERY, ONE_TO_ONE],
      // `dmRoomId` tells that a room with this teammate already exists. The test of a new
      // one-to-one room leaves it out, and there the press has to call `dm_open`.
      teammates: () => [{ ...SEOYEON, dmRoomId: ONE_TO_ONE.id }],
    }),
  )
  const chat = page.getByRole('dialog')
  await app.button(/^팀 채팅/).click()
  await app.messageBox().click()
  await page.keyboard.type('쓰던 말')
  await chat.getByRole('button', { name: control }).click()
  await page.keyboard.type('안녕')
  expect(await chat.getByRole('textbox', { name: field }).inputValue()).toBe('안녕')
  expect(await app.messageBox().first().inputValue()).toBe('쓰던 말')
})

test('what is typed while a new one-to-one room is on its way reaches no other message', async () => {
  const open = deferredFunction<Room>()
  const page = await app.openConversation(inRooms(app, { teammates: () => [SEOYEON], dm_open: open.fn }))
  await app.button(/^팀 채팅/).click()
  await app.messageBox().fill('쓰던 말')
  await app.button('서연').click()
  // The person has left the old message, and the new room is not there yet. These letters may go
  // nowhere, neither into the conversation nor later into the new box.
  await page.keyboard.type('secret') // real keys; other letters would be inserted without any
  await open.answer(0, ONE_TO_ONE)
  const box = page.getByRole('dialog').getByRole('textbox')
  // The room appears before its box necessarily has the focus, so this waits for the focus before
  // typing on.
  await expect.poll(() => box.evaluate((field) => field.matches(':focus'))).toBe(true)
  await page.keyboard.type('안녕')
  expect(await box.inputValue()).toBe('안녕')
  expect(await app.messageBox().first().inputValue()).toBe('쓰던 말')
})

test('after closing the team chat with the pointer the person writes on where they were', async () => {
  const page = await app.openConversation(inRooms(app))
  const chat = page.getByRole('dialog')
  await app.button(/^팀 채팅/).click()
  await app.button(/^빵집/).click()
  // There are two buttons to close the chat, the first one on the page and the one inside the
  // dialog. Both rounds type 'a b ' without a click, so the box must hold it twice.
  for (const closer of [page, chat]) {
    await chat.getByRole('textbox').waitFor()
    await closer.getByRole('button', { name: '팀 채팅 닫기' }).first().click()
    await page.keyboard.type('a b ')
    await app.button(/^팀 채팅( ·|$)/).click()
  }
  expect(await app.messageBox().first().inputValue()).toBe('a b a b ')
})

test('what is typed after a press on a button of a room goes into its message box', async () => {
  const page = await openRoom(app, {
    room_invite: () => ({ token: 'key' }),
    // The decision never gets an answer, so the focus has to move on the press itself and not when
    // the request is done.
    room_approval_decide: () => new Promise(() => {}),
  })
  app.answers['rooms.live.fileUrl'] = () => ({ url: 'https://files.example/', name: '가격표.xlsx' })
  for (const name of ['초대 링크 복사', '가격표.xlsx 내려받기', '올리기', '문서']) {
    await page.evaluate('document.activeElement.blur()') // as after a press beside the controls
    await app.button(name).click()
    // The spaces matter: on a button that still had the focus, a space would press it again. The
    // single call of `rooms.live.fileUrl` below confirms that this did not happen.
    await page.keyboard.type('a b ')
  }
  expect(await app.messageBox().inputValue()).toBe('a b '.repeat(4))
  expect(app.called('rooms.live.fileUrl')).toHaveLength(1)
})

/**
 * One shared object, because the test below compares by identity to tell which case it runs.
 */
const REPO = { github: { repo: 'team/shop', branch: null } }

test.each([
  ['opened now, when the repository on screen becomes known', {}],
  ['left open, when the repository on screen becomes known', {}],
  ['left open, when the room of the repository comes late', REPO],
])('a message stays in its room, %s', async (which, knownAtFirst) => {
  const project = deferredFunction<Room>()
  // `project.list` reads this variable on each call, so changing it and then sending
  // `project.changed` makes the repository known while the room is open.
  let known = knownAtFirst
  const page = await app.openConversation({
    ...inRooms(app, { project_room: project.fn }),
    'project.list': () => ({ projects: [projectView(known)] }),
  })
  await app.button('팀 채팅 · 읽지 않은 방 1개').click()
  await app.button(/^빵집/).click()
  if (which.startsWith('left open')) {
    await app.button('팀 채팅 닫기').first().click()
    await app.button(/^팀 채팅( ·|$)/).click()
  }
  const box = page.getByRole('dialog').getByRole('textbox', { name: '메시지 입력' })
  await box.pressSequentially('내일 ')
  known = REPO
  await app.tell({ type: 'project.changed' })
  // If the repository was known from the start, opening asked for the room once and opening again
  // asked a second time, so the pending request is number 1. Otherwise the first request is made
  // only after `project.changed` and is number 0.
  await project.answer(knownAtFirst === REPO ? 1 : 0, PROJECT_ROOM)
  // `insertText` puts the text wherever the focus is, without key events. It completes the
  // sentence only if the late room has taken neither the place of 빵집 nor the focus.
  await page.keyboard.insertText('봐요')
  expect(await box.inputValue()).toBe('내일 봐요')
})

test('a document is edited in its latest version, and after a save whose answer was lost takes what was typed since', async () => {
  let stored = { ...MINUTES, body: '옛 글', version: 0 }
  const page = await openRoom(app, {
    document_get: () => stored,
    // Acts as the server: a save is accepted only on top of the stored version. The first save,
    // with base 1, is stored as version 2 and then fails as if its answer had been lost.
    document_update: ({ title, body, base }) => {
      if (base !== stored.version) throw new Error('document_conflict')
      stored = { ...stored, title, body, version: base + 1 }
      if (base === MINUTES.version) throw new Error('fetch failed')
      return stored
    },
  })
  await app.button(/문서를 올렸어요/).click()
  await page.getByText('옛 글').waitFor()
  // The document changes on the server while it is being read. After the notice, the page must
  // show the new text and base the edit on version 1, since base 0 would be a conflict.
  stored = MINUTES
  await app.tell({ type: 'rooms.changed', roomId: BAKERY.id, what: 'documents' })
  await page.getByText('식빵을 더 구워요').waitFor()
  await app.button('고치기').click()
  // '처음' is already stored as version 2 although the page saw an error. '처음과 더' therefore goes
  // through only with base 2, so the page has to recognize its own lost save instead of reporting
  // a conflict.
  for (const words of ['처음', '처음과 더']) {
    await page.getByLabel('내용').fill(words)
    await app.button('저장').click()
    if (words === '처음') await page.getByText('fetch failed').waitFor()
  }
  await page.getByRole('article').getByText('처음과 더').waitFor()
})

test('an edit that came second is given up for the newer version, and can be had back', async () => {
  let stored = MINUTES
  const page = await openRoom(app, {
    document_get: () => stored,
    document_update: () => Promise.reject(new Error('document_conflict')),
  })
  await app.button(/문서를 올렸어요/).click()
  await app.button('고치기').click()
  await page.getByLabel('내용').fill('내가 쓴 글')
  await app.button('저장').click()
  // The newer version becomes readable only after the save was refused, so the person first learns
  // of it from the conflict.
  stored = { ...MINUTES, body: '벤이 고친 글', version: 2 }
  await app.button('다시 불러오기').click()
  await page.getByRole('article').getByText('벤이 고친 글').waitFor()
  // Loading the newer version has replaced the person's text. This button has to bring it back
  // into the editor, since it was never stored on the server.
  await app.button('되돌리기').click()
  expect(await page.getByLabel('내용').inputValue()).toBe('내가 쓴 글')
})

test('a document is saved once and keeps unsaved text, also after a restart; a refused clipboard shows the link', async () => {
  const update = deferredFunction<typeof MINUTES>()
  const page = await openRoom(app, { document_update: update.fn, room_invite: () => ({ token: 'key' }) })
  await app.button(/문서를 올렸어요/).click()
  await app.button('고치기').click()
  // The second click falls while the first save is pending and must not send another. The check of
  // the calls at the end would show it as a third entry.
  await app.button('저장').dblclick()
  await page.getByLabel('내용').fill('더 썼어요')
  // The answer confirms the old text as version 2, but the person has typed on since. It may raise
  // the base of the next save, yet must not overwrite the field.
  await update.answer(0, { ...MINUTES, version: 2 })
  await app.button('방으로').click()
  await reopenRoom(app)
  await app.button(/문서를 올렸어요/).click()
  // Saved straight after the restart without typing anything, so both the text and its base 2 must
  // come from what the page had kept.
  await app.button('저장').click()
  await update.answer(1, { ...MINUTES, body: '더 썼어요', version: 3 })
  await page.getByRole('article').getByText('더 썼어요').waitFor()
  // For arrays, `toMatchObject` also compares the length, so this proves that exactly two saves
  // were sent.
  expect(update.calls.map(({ args }) => args)).toMatchObject([{ base: 1 }, { base: 2, body: '더 썼어요' }])

  // Replaces the clipboard with one that refuses each write, so the link has to be shown as text
  // for the person to copy.
  await page.evaluate(
    "void Object.defineProperty(navigator, 'clipboard', { value: { writeText: () => Promise.reject() } })",
  )
  await app.button('초대 링크 복사').click()
  await page.getByText('/?join=key').waitFor()
})

test('a message that did not arrive stays in its room until the person deletes it, also after a restart', async () => {
  const page = await openTeamChat(app)
  app.answers = {
    ...app.answers,
    'rooms.live.send': async ({ id }) => {
      // The application takes the message, but the server refuses it. The event comes before the
      // return, so the page may learn of the refusal before it knows that its call succeeded.
      await app.tell({ type: 'rooms.live', event: { kind: 'acked', id, error: 'refused' } })
      return { id }
    },
    'rooms.live.delete': () => Promise.reject(new Error('no such message')),
  }
  await app.button(/^빵집/).click()
  await page.getByRole('dialog').getByRole('textbox', { name: '메시지 입력' }).fill('안 간 말')
  await page.keyboard.press('Enter')
  await page.getByText('아직 안 갔어요').waitFor()
  await page.reload()
  await app.button(/^팀 채팅/).click()
  await app.button(/^빵집/).click()
  await page.getByText('안 간 말').waitFor()
  // The large view is another place that shows the room. It must know of the undelivered message
  // too.
  await app.button('크게 보기').click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await page.getByText('아직 안 갔어요').waitFor()
  await app.button('지우기').last().click()
  await page.getByRole('dialog').getByRole('button', { name: '지우기' }).click()
  await page.getByText('안 간 말').waitFor({ state: 'detached' })
  expect(await page.getByText('no such message').count()).toBe(0)
})

test('the words of messages whose files were on their way are in the message box after a restart', async () => {
  const page = await openRoom(app)
  const box = page.getByRole('textbox', { name: '메시지 입력' })
  // The uploads never finish, so both messages are still waiting for their files when the page is
  // closed.
  app.answers['rooms.live.fileUploads'] = () => new Promise(() => {})
  // Picks the general file input. The one for pictures is told apart by its `accept`.
  const attach = () =>
    page
      .locator('input[type=file]:not([accept])')
      .setInputFiles({ name: 'a.pdf', mimeType: '', buffer: Buffer.from('1') })
  for (const text of ['새 메뉴판이에요', '@AI 이 표를 봐 줘']) {
    await attach()
    await box.fill(text)
    await box.press('Enter')
    // An empty box means that the message has been taken over, so the next text cannot run into
    // it.
    await expect.poll(() => box.inputValue()).toBe('')
  }
  await reopenRoom(app)
  await page.getByText('다시 붙여 주세요: a.pdf, a.pdf').waitFor()
  // The second restart shows that the words are stored as a draft and not just shown once. They
  // come back in the order in which they were sent, one message per line.
  await reopenRoom(app)
  expect(await box.inputValue()).toBe('새 메뉴판이에요\n@AI 이 표를 봐 줘')

  // After a restart the person is also asked to attach the file of an unsent draft again.
  await attach()
  await page.getByRole('listitem').filter({ hasText: 'a.pdf' }).waitFor()
  await reopenRoom(app)
  await page.getByText('다시 붙여 주세요: a.pdf').waitFor()
})

test('the words of a picture that had arrived before a restart do not come back to the message box', async () => {
  const page = await openRoom(app)
  const box = page.getByRole('textbox', { name: '메시지 입력' })
  let id = ''
  // Keeps the id that the page chose and sends no event that confirms the message. When it
  // restarts, the page cannot know that the message arrived.
  app.answers['rooms.live.send'] = async (sent) => {
    id = sent.id
    return { id }
  }
  // The picture has to be a real PNG, and a screenshot is the simplest one at hand.
  const buffer = await page.screenshot()
  await page
    .locator('input[accept="image/*"]')
    .setInputFiles({ name: 'a.png', mimeType: 'image/png', buffer })
  await app.button('사진 1 빼기').waitFor()
  await box.fill('새 메뉴판이에요')
  await box.press('Enter')
  await app.button('사진 1 빼기').waitFor({ state: 'detached' }) // The message is being sent.
  expect(await box.inputValue()).toBe('')
  // After the restart, the room's messages include one with the very id that was sent. From that
  // the page has to conclude that its waiting copy is done, and must not offer the words again.
  app.answers['rooms.live.watch'] = async ({ watch }) => {
    const message = { id, roomId: BAKERY.id, kind: 'text', author: null, body: '새 메뉴판이에요' } as const
    const messages = [{ ...message, createdAt: MINUTES.updatedAt, replyTo: null, meta: null, images: 1 }]
    await app.tell({ type: 'rooms.live', event: { kind: 'batch', watch, messages } })
    return { ok: true }
  }
  await reopenRoom(app)
  await page.getByText('새 메뉴판이에요').first().waitFor()
  await expect.poll(() => box.inputValue()).toBe('')
  expect(await page.getByText('다시 붙여 주세요').count()).toBe(0)
})

test('what the AI asks for after its answer waits in the room, and no card shows twice', async () => {
  const page = await openRoom(app)
  const cards = page.getByRole('heading', { name: /^치우기/ })
  // Puts the page's timers under the test's control, so that the delay before the second card can
  // be skipped instead of waited out.
  await page.clock.install()
  const card = {
    sessionKey: 'room:bakery',
    tool: 'Bash',
    summary: '치우기',
    input: {},
    status: 'pending',
  } as const
  // The room already shows a copy of the approval `local`.
  for (const id of ['local', 'late'])
    await app.tell({ type: 'approval.requested', approval: { ...card, id } })
  await cards.first().waitFor()
  await page.evaluate(DRAWN)
  // Two approvals were announced, but only one card with this summary may show at first. The other
  // follows once the page's clock has gone on by 5 seconds.
  expect(await cards.count()).toBe(1)
  await page.clock.runFor(5000)
  await expect.poll(() => cards.count()).toBe(2)

  // After deciding or deleting, the person can type on.
  app.answers['approval.decide'] = async ({ id }) => {
    await app.tell({ type: 'approval.decided', approval: { ...card, id, status: 'approved' } })
    return { ok: true }
  }
  await app.messageBox().fill('tha')
  await app.button('올리기').last().focus()
  // Only `down`, so the key stays pressed while the card goes away and the focus moves to the
  // message box.
  await page.keyboard.down('Enter')
  await expect.poll(() => cards.count()).toBe(1)
  // A second `down` without an `up` counts as a key repeat. It now reaches the message box and
  // must not send the unfinished 'tha', which the empty list of sent messages confirms at the end.
  await page.keyboard.down('Enter') // The key is still held down.
  await page.keyboard.up('Enter')
  await app.button('지우기').last().click()
  await page.getByRole('dialog').getByRole('button', { name: '지우기' }).click()
  // Typed without a click after the deletion. Together with 'tha' it makes 'thanks' only if the
  // focus is back in the box and the draft was kept.
  await page.keyboard.type('nks')
  expect(await app.messageBox().inputValue()).toBe('thanks')
  expect(app.called('rooms.live.send')).toEqual([])
})

test('no failure is left of a decision that has gone through after all', async () => {
  let isDown = true
  const page = await openRoom(app, {
    // Fails as long as the server is down and then approves, so the same button is pressed twice
    // and the second success must take away the error of the first.
    room_approval_decide: ({ id }) => {
      if (isDown) throw new Error(ROOM_SERVER_DOWN)
      const caller = { callerUserId: 'me', callerName: '앤', pcName: '노트북' }
      return { ok: true, id, localId: 'local', status: 'approved', summary: '메뉴판 고치기', ...caller }
    },
  })
  const failure = page.getByRole('alert').filter({ hasText: ROOM_SERVER_DOWN })
  await app.button('올리기').click()
  await failure.waitFor()
  isDown = false
  await app.button('올리기').click()
  await failure.waitFor({ state: 'detached' })

  // On the PC that owns the approval: the decision was made, and only its confirmation was lost.
  const approval = {
    ...{ id: 'local', sessionKey: 'room:bakery', tool: 'Bash', summary: '치우기', input: {} },
    status: 'pending',
  } as const
  // This answer keeps failing to the end. The page can learn of the decision only from the event
  // that follows, and that alone must clear the error.
  app.answers['approval.decide'] = () => {
    throw new Error(ROOM_SERVER_DOWN)
  }
  await app.tell({ type: 'approval.requested', approval })
  await page.getByRole('heading', { name: /^치우기/ }).waitFor()
  await app.button('올리기').click()
  await failure.waitFor()
  await app.tell({ type: 'approval.decided', approval: { ...approval, status: 'approved' } })
  await failure.waitFor({ state: 'detached' })
})

test("a room that another PC's screen covers is not read", async () => {
  const page = await openWithOtherPcs(app, inRooms(app))
  await app.button(/^팀 채팅/).click()
  await app.button(/^빵집/).click()
  await app.button('크게 보기').click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  const reads = () => app.called('rooms.live.read').length
  await expect.poll(reads).toBe(2) // Read once by the panel, and once by the full screen.
  await pickPc(app, '사무실 PC')
  // A minute ahead, so the room counts as unread whatever time the earlier reads were recorded
  // with.
  const lastMessageAt = new Date(Date.now() + 60_000).toISOString()
  const rooms = [{ id: BAKERY.id, lastMessageAt, readAt: BAKERY.lastMessageAt ?? null, hasRead: true }]
  // Each watch has its own id, and an event reaches the page only under the id it asked with. So
  // the news is sent to all of them.
  for (const { watch } of app.called('rooms.live.watch') as { watch: string }[])
    await app.tell({ type: 'rooms.live', event: { kind: 'rooms', watch, rooms } })
  await page.evaluate(DRAWN)
  // The page has received and drawn the news, yet the count stays at 2 because the person is
  // looking at the other PC. Going back to this one makes up for the missing read.
  expect(reads()).toBe(2)
  await pickPc(app, '노트북')
  await expect.poll(reads).toBe(3)
})

test('a notice opens its room, which is read once the window is seen, also after the person was taken out and came back', async () => {
  const page = await app.open(inRooms(app), { script: NOTICES })
  // Imitates a window that is hidden or shown. The property has to be configurable, since the test
  // defines it a second time with another value.
  const setVisibility = (state: string) =>
    page.evaluate(`Object.defineProperty(document, 'visibilityState', { value: '${state}', configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))`)
  await setVisibility('hidden')
  await page.evaluate("pressNotice({ kind: 'room', roomId: 'bakery' })")
  await page.getByText('정리했어요.').waitFor()
  const watches = () => app.called('rooms.live.watch') as { watch: string; what: string }[]
  // The second watch of the rooms shows that the opened room has set itself up. Checking for reads
  // before that would prove nothing.
  await expect.poll(() => watches().filter(({ what }) => what === 'rooms')).toHaveLength(2)
  await page.evaluate(DRAWN)
  expect(app.called('rooms.live.read')).toEqual([])
  await setVisibility('visible')
  await expect.poll(() => app.called('rooms.live.read')).toHaveLength(1)
  // The desktop is told which room is on screen, through the `viewing` function that the script
  // put in place.
  await expect.poll(() => page.evaluate('viewing')).toMatchObject({ rooms: ['bakery'], sessions: [] })

  // Opening the notice of a later message keeps the text that is being typed.
  await app.messageBox().fill('쓰던 말')
  // The new name serves as a sign: once the heading changes, the second notice has been handled,
  // and the draft can be checked.
  app.answers = { ...app.answers, ...inRooms(app, { room_list: () => [{ ...BAKERY, name: '큰 빵집' }] }) }
  await page.evaluate("pressNotice({ kind: 'room', roomId: 'bakery' })")
  await page.getByRole('heading', { name: '큰 빵집' }).waitFor()
  expect(await app.messageBox().inputValue()).toBe('쓰던 말')

  const watch = String(watches().find(({ what }) => what === 'messages')?.watch)
  // Being taken out brings two events, and the refused watch comes last. The page must go on
  // saying that the person has left and not show an error in its place.
  await app.tell({ type: 'rooms.live', event: { kind: 'left', watch } })
  await app.tell({ type: 'rooms.live', event: { kind: 'error', watch, error: 'refused' } })
  await page.getByText('이 방에서 나왔어요').waitFor()
  // The change of members does not name a room. The page has to ask again by itself and find that
  // the person is back in this one.
  await app.tell({ type: 'rooms.changed', roomId: null, what: 'members' })
  await page.getByText('이 방에서 나왔어요').waitFor({ state: 'detached' })
})

test('what is written while a document covers the messages is not read, and its notice leads to it', async () => {
  const page = await app.open(inRooms(app), { script: NOTICES })
  await page.evaluate("pressNotice({ kind: 'room', roomId: 'bakery' })")
  await app.button(/문서를 올렸어요/).click()
  await app.button('고치기').click()
  // With the editor over the messages, the room no longer counts as seen, so a notice for it may
  // appear.
  await expect.poll(() => page.evaluate('viewing.rooms')).toEqual([])
  // The room was already read when it opened, so the checks below compare with this count instead
  // of with zero.
  const reads = app.called('rooms.live.read').length
  const lastMessageAt = new Date(Date.now() + 60_000).toISOString()
  const rooms = [{ id: BAKERY.id, lastMessageAt, readAt: BAKERY.lastMessageAt ?? null, hasRead: true }]
  for (const { watch } of app.called('rooms.live.watch') as { watch: string }[])
    await app.tell({ type: 'rooms.live', event: { kind: 'rooms', watch, rooms } })
  await app.button('팀 채팅 · 읽지 않은 방 1개').waitFor()
  expect(app.called('rooms.live.read')).toHaveLength(reads)
  // The room is already open, so the notice has to close the document and show the messages. Only
  // then may the one further read follow.
  await page.evaluate("pressNotice({ kind: 'room', roomId: 'bakery' })")
  await page.getByText('정리했어요.').waitFor()
  await expect.poll(() => app.called('rooms.live.read')).toHaveLength(reads + 1)
})

test('a room with dozens of long messages draws one only when the reader comes to it', async () => {
  const page = await openRoom(app)
  // Each body repeats four characters 500 times, about 2000 in all, so 30 messages are far taller
  // than the window. The times lie one millisecond apart, which makes the order certain.
  const messages = Array.from({ length: 30 }, (_, n) => ({
    ...{ id: `long${n}`, roomId: BAKERY.id, kind: 'text' as const, author: null, replyTo: null, meta: null },
    ...{ body: `${n}번째 ${'긴 말 '.repeat(500)}`, createdAt: new Date(Date.now() + n).toISOString() },
  }))
  for (const { watch, what } of app.called('rooms.live.watch') as { watch: string; what: string }[])
    if (what === 'messages') await app.tell({ type: 'rooms.live', event: { kind: 'batch', watch, messages } })
  const oldest = page.getByText(/^0번째/)
  await page.getByText(/^29번째/).waitFor()
  // The newest message is visible and the oldest is not even in the document. Scrolling to the top
  // has to bring it in.
  expect(await oldest.count()).toBe(0)
  await page.getByRole('group', { name: '메시지', exact: true }).evaluate((box) => box.scrollTo(0, 0))
  await oldest.waitFor()
})

test('who signs in next on this PC finds nothing of the room that the person before had open', async () => {
  const page = await openRoom(app)
  await page.getByRole('heading', { name: '빵집' }).waitFor()
  // The answer of `rooms.me` is changed before the event is sent, because the page may ask for it
  // as soon as it hears of the change.
  const signIn = async (userId: string | null) => {
    app.answers = { ...app.answers, 'rooms.me': () => ({ userId, pcId: null }) }
    const status = userId ? { signedIn: true, email: null, userId } : { signedIn: false, email: null, userId }
    await app.tell({ type: 'auth.changed', status: status as AuthStatus })
  }
  await signIn(null)
  await page.getByText('로그인하면 팀 방을 쓸 수 있어요').waitFor()
  await signIn('00000000-0000-4000-8000-000000000002')
  await app.messageBox().waitFor()
  // The message box may appear before the rest of the screen. Waiting for one more drawing gives a
  // leftover heading the chance to show up.
  await page.evaluate(DRAWN)
  expect(await page.getByRole('heading', { name: '빵집' }).count()).toBe(0)
})
