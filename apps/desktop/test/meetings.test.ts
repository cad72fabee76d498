// The meeting screen and its bar, with a simulated engine.
import type { MeetingView } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { meetingView } from './support/meeting-page'
import { accountView } from './support/records'
import { inRooms } from './support/room-page'

const app = new ApplicationPage()

/** A silent microphone. */
const MICROPHONE = `{
  navigator.mediaDevices.getUserMedia = async () => new AudioContext().createMediaStreamDestination().stream
  AudioWorklet.prototype.addModule = async () => {}
  globalThis.AudioWorkletNode = class extends GainNode {
    port = new MessageChannel().port1
    constructor(context) {
      super(context)
    }
  }
}`

test('who ends a recording with a double click keeps its minutes, and writes on', async () => {
  const change = (status: MeetingView['status']) =>
    app.tell({ type: 'meeting.changed', meeting: meetingView('m', { status }) })
  const page = await app.open(
    {
      'meeting.list': () => ({ meetings: [] }),
      'meeting.start': async () => {
        await change('recording')
        return { meetingId: 'm' }
      },
      'meeting.stop': () => ({ meeting: meetingView('m', { status: 'recorded' }) }),
      'meeting.process': async () => {
        await change('processing')
        return { ok: true }
      },
    },
    { script: MICROPHONE },
  )
  await app.button('회의').click()
  await app.button('회의 녹음').click()
  await app.button(/타모/).click()
  await app.messageBox().fill('회의 ')
  await app.button('멈추기').dblclick({ delay: 30 })
  await app.button('취소').waitFor()
  await page.keyboard.type('123')
  expect(await app.messageBox().inputValue()).toBe('회의 123')
  expect(app.called('meeting.cancel')).toEqual([])
  await app.button('취소').click()
  await expect.poll(() => app.called('meeting.cancel')).toHaveLength(1)
  await change('failed')
  await app.button('다시 처리').click()
  await app.button('취소').waitFor()
  await page.keyboard.type('4')
  expect(await app.messageBox().inputValue()).toBe('회의 1234')
})

test('before recordings are deleted, a question names the meeting and all that goes with it', async () => {
  const meeting = meetingView('화요일', { status: 'processing' })
  const page = await app.open({
    'accounts.list': () => ({ accounts: [accountView()], auto: true }),
    'meeting.list': () => ({ meetings: [meetingView('월요일', {}), meeting] }),
    'meeting.settings': () => ({ audioRetention: 'never', dir: '/data/meetings', totalBytes: 1e6 }),
  })
  await app.button('회의').click()
  await app.button(/월요일/).click()
  await app.button('취소').waitFor()
  const caught = app.catchesClickAtOnce('녹음 지우기')
  await app.tell({ type: 'meeting.changed', meeting: { ...meeting, status: 'failed' } })
  expect(await caught).toBe(false)
  await app.button('녹음 지우기').click()
  const question = page.getByRole('dialog')
  await question.getByText(/화요일.*메모와 실시간 받아쓰기, 회의 도우미의 답도/).waitFor()
  await question.getByRole('button', { name: '취소' }).click()

  await app.button(/사용 중/).click()
  await app.button('회의 녹음 전부 지우기').click()
  await question.getByText(/목록에서 없어지고, 메모와 실시간 받아쓰기, 회의 도우미의 답도/).waitFor()
  expect(app.called('meeting.delete')).toEqual([])
})

test('a recording is reported to the shell, and "메모" on its bar leads into the note', async () => {
  const meetings: MeetingView[] = []
  const notices = `pelmoriaShell.notices = {
    viewing: ({ recording }) => { globalThis.recording = recording },
    onOpen: () => () => {},
  }`
  const page = await app.open(
    {
      'meeting.list': () => ({ meetings }),
      'meeting.start': () => {
        meetings.push(meetingView('m', { status: 'recording' }))
        return { meetingId: 'm' }
      },
    },
    { script: `${MICROPHONE}\n${notices}` },
  )
  await app.button('회의').click()
  expect(await page.evaluate('recording')).toBe(false)
  await app.button('회의 녹음').click()
  await app.button('멈추기').waitFor()
  await expect.poll(() => page.evaluate('recording')).toBe(true)
  await app.button(/타모/).click()
  const note = page.getByRole('textbox', { name: '회의 메모' })
  // The first click is made in the chat, the second in the meeting, where the note field is already shown.
  for (const _ of ['from the chat', 'from the meeting']) {
    await app.button('메모').click()
    await expect.poll(() => note.evaluate((field) => field.matches(':focus'))).toBe(true)
  }
})

test('a question to the copilot waits while the person looks at another meeting', async () => {
  const page = await app.open({
    'meeting.list': () => ({
      meetings: ['월요일', '화요일'].map((id) => meetingView(id, { status: 'recording' })),
    }),
    'meeting.live': ({ id }) => ({ meetingId: id, state: 'live', lines: [], asks: [] }),
  })
  await app.button('회의').click()
  await app.button(/월요일/).click()
  const question = page.getByRole('textbox', { name: '회의 도우미' })
  await question.fill('방금 정한 마감일이')
  await app.button(/화요일/).click()
  await page.getByRole('heading', { name: /화요일/ }).waitFor()
  expect(await question.inputValue()).toBe('')
  await app.button(/월요일/).click()
  await page.getByRole('heading', { name: /월요일/ }).waitFor()
  await question.focus()
  await page.keyboard.type(' 언제?')
  expect(await question.inputValue()).toBe('방금 정한 마감일이 언제?')
})

test('a begun note that Escape has emptied can be had back, and goes on after another is removed', async () => {
  const notes = [{ id: 'n', at: 5, text: '예산', context: [] }]
  const page = await app.open({
    'meeting.list': () => ({ meetings: [meetingView('월요일', { notes })] }),
    'meeting.removeNote': () => ({ meeting: meetingView('월요일', {}) }),
  })
  await app.button('회의').click()
  await app.button(/월요일/).click()
  const note = page.getByRole('textbox', { name: '회의 메모' })
  await note.fill('마감은 금요일')
  await note.press('Escape')
  expect(await note.inputValue()).toBe('')
  await app.button('되돌리기').click()
  await page.keyboard.type('까지')
  expect(await note.inputValue()).toBe('마감은 금요일까지')
  await page.getByRole('listitem').getByRole('button').click()
  await page.getByText('예산').waitFor({ state: 'detached' })
  await page.keyboard.type('예요')
  await app.button('녹음 파일 가져오기').click()
  await page.keyboard.type(' 꼭')
  expect(await note.inputValue()).toBe('마감은 금요일까지예요 꼭')
})

test('a letter typed in the moment in which a note is stored begins the next one', async () => {
  const meeting = meetingView('월요일', {})
  const page = await app.open(
    { 'meeting.list': () => ({ meetings: [meeting] }) },
    {
      script: `{
        const { call } = pelmoria
        const addNote = () => new Promise((resolve) => (globalThis.answer = resolve))
        pelmoria.call = (method, params) => (method === 'meeting.addNote' ? addNote() : call(method, params))
      }`,
    },
  )
  await app.button('회의').click()
  await app.button(/월요일/).click()
  const note = page.getByRole('textbox', { name: '회의 메모' })
  await note.fill('마감은 금요일')
  await app.button('남기기').click()
  await page.evaluate(`(async () => {
    answer(${JSON.stringify({ meeting })})
    for (let step = 0; step < 100; step++) await null // Enough for the reply to arrive, not for the page to render.
    document.execCommand('insertText', false, '예산')
  })()`)
  expect(await note.inputValue()).toBe('예산')
})

test('a live transcript follows what is said, except while the person reads further up', async () => {
  const lines = Array.from({ length: 60 }, (_, at) => ({ start: at, end: at + 1, text: `${at}번째 말` }))
  const page = await app.open({
    'meeting.list': () => ({ meetings: [meetingView('월요일', { status: 'recording' })] }),
    'meeting.live': ({ id }) => ({ meetingId: id, state: 'live', lines, asks: [] }),
  })
  const say = (text: string) =>
    app.tell({
      type: 'meeting.live',
      meetingId: '월요일',
      state: 'live',
      lines: [{ start: text.length + 100, end: 200, text }],
    })
  await app.button('회의').click()
  await app.button(/월요일/).click()
  const transcript = page.getByRole('group', { name: '실시간 받아쓰기' })
  const toEnd = () => transcript.evaluate((box) => box.scrollHeight - box.clientHeight - box.scrollTop)
  await expect.poll(toEnd).toBeLessThan(2)
  await say('이어서')
  await transcript.getByText('이어서').waitFor()
  await expect.poll(toEnd).toBeLessThan(2)

  // The transcript does not scroll while the person selects text in it.
  await transcript.hover()
  await page.mouse.down()
  await say('고르는 동안')
  await transcript.getByText('고르는 동안').waitFor()
  expect(await toEnd()).toBeGreaterThan(10)
  await page.mouse.up()
  await say('그다음 말씀은')
  await expect.poll(toEnd).toBeLessThan(2)

  await page.mouse.wheel(0, -400)
  await expect.poll(toEnd).toBeGreaterThan(300)
  await say('그리고 또')
  await transcript.getByText('그리고 또').waitFor()
  expect(await toEnd()).toBeGreaterThan(300)
})

test('two speakers are merged only after a question that names both', async () => {
  const speakers = [0, 1].map((n) => ({ n, name: '', auto: false, profileId: null, seconds: 60 }))
  const page = await app.open({
    'meeting.list': () => ({ meetings: [meetingView('월요일', { speakers })] }),
    'meeting.nameSpeaker': () => ({ meeting: meetingView('월요일', { speakers: speakers.slice(1) }) }),
  })
  await app.button('회의').click()
  await app.button(/월요일/).click()
  for (const answer of ['취소', '합치기']) {
    await app.button('이름 붙이기').first().click()
    await page.getByRole('menuitem', { name: '화자 2와 같은 사람' }).click()
    const question = page.getByRole('dialog')
    await question.getByText('‘화자 1’의 말이 모두 ‘화자 2’의 말이 돼요.').waitFor()
    expect(app.called('meeting.nameSpeaker')).toEqual([])
    await question.getByRole('button', { name: answer }).click()
  }
  await page.getByText('화자 1 · 1분').waitFor({ state: 'detached' })
  expect(app.called('meeting.nameSpeaker')).toMatchObject([{ speaker: 0, as: { sameAs: 1 } }])
})

test('who shares minutes sees all of them before they go into a room', async () => {
  const markdown =
    '# 주간 회의\n\n## 메모\n\n- **00:05** 마감\n  - 00:04 **벤** 앤은 빼고 가요\n\n## 대화\n\n**벤** 00:09\n금요일까지 해요'
  const page = await app.open({
    ...inRooms(app),
    'meeting.list': () => ({ meetings: [meetingView('m', { minutesPath: '/회의록/m.md' })] }),
    'meeting.minutes': () => ({ markdown }),
    'meeting.share': () => ({ documentId: 'd' }),
  })
  await app.button('회의').click()
  await app.button(/ · m/).click()
  await page.getByText('금요일까지 해요').waitFor()
  expect(await page.getByText('앤은 빼고 가요').count()).toBe(0)
  await app.button('방에 올리기').click()
  const dialog = page.getByRole('dialog')
  await dialog.getByText('앤은 빼고 가요').waitFor()
  await dialog.getByRole('button', { name: /빵집/ }).click()
  await expect.poll(() => app.called('meeting.share')).toMatchObject([{ id: 'm' }])
})
