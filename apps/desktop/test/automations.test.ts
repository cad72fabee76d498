// The automations screen in front of a real engine, whose clock the test moves and whose agent is the real program.
import type { CheckRow, ChecksView, MethodName } from '@pelmoria/contract'
import { LeapingClock } from '@pelmoria/engine/testing/leaping-clock'
import { openEngine } from '@pelmoria/engine/testing/open-engine'
import { realClaude } from '@pelmoria/engine/testing/real-claude'
import { expect, onTestFinished, test } from 'vitest'
import { ApplicationPage } from './support/application-page'

const app = new ApplicationPage()
const DAY_MS = 24 * 60 * 60_000
/**
 * These calls go through to the real engine with their parameters unchanged.
 */
const METHODS: MethodName[] = [
  'checks.list',
  'automations.draft',
  'automations.save',
  'automations.remove',
  'zun.history',
]

test('a sentence becomes an automation that runs at its time, and once after a sleep', async () => {
  // The first key occurs in the message that a run sends, the second in the sentence that the
  // person types. Each has its own reply, so the draft and the run cannot be mixed up.
  const { root, startChild } = await realClaude({
    '⏰ 자동화 · 아침 빵': ['오늘은 식빵이에요.'],
    '날마다 구울 빵': [
      JSON.stringify({ title: '아침 빵', schedule: '0 7 * * *', prompt: '구울 빵을 알려 주세요.' }),
    ],
  })
  const clock = new LeapingClock()
  clock.leap(new Date().setHours(36, 0) - Date.now()) // tomorrow at noon, far from any slot
  const engine = openEngine(root, { startChild, clock, checks: [] })
  await engine.start()
  const drafts: (() => void)[] = []
  // The draft's own answer comes after the spread and so replaces the plain one. It waits for the
  // engine's draft first and then for the test, so an entry in `drafts` means that the draft is
  // ready but the page does not have it yet.
  const page = await app.open({
    ...Object.fromEntries(METHODS.map((method) => [method, (params: never) => engine.call(method, params)])),
    'automations.draft': async (params) => {
      const draft = await engine.call('automations.draft', params)
      await new Promise<void>((resolve) => drafts.push(resolve))
      return draft
    },
  })
  const releaseDraft = async () => {
    // Exactly one draft may be waiting. `pop` empties the list, so the next call waits for a new
    // one.
    await expect.poll(() => drafts.length, { timeout: 30_000 }).toBe(1)
    drafts.pop()?.()
  }
  onTestFinished(engine.onEvent((event) => void app.tell(event).catch(() => {}))) // the page may be closing
  page.setDefaultTimeout(30_000)

  await app.button('자동화').click()
  await page.getByLabel('무엇을 언제 할까요?').fill('날마다 구울 빵을 알려 줘')
  await page.keyboard.press('Control+Enter')
  // The person visits another screen while the AI writes the draft.
  await app.button(/^타모/).click()
  // The draft arrives while the automations screen is closed. It has to be kept, as the form must
  // be there when the person returns.
  await releaseDraft()
  await app.button('자동화').click()
  await page.getByRole('form', { name: '만들기' }).getByText('매일 07:00').waitFor()
  // A cron schedule has five fields and this has two, so saving is refused with an alert. The form
  // stays open, and the corrected schedule can be saved from it.
  await page.getByLabel('일정 (cron').fill('30 6')
  await app.button('저장').click()
  await page.getByRole('alert').getByText('일정을 읽을 수 없어요').waitFor()
  await page.getByLabel('일정 (cron').fill('30 6 * * *')
  await app.button('저장').click()
  const card = page.getByRole('listitem', { name: '아침 빵' })
  await card.getByText(/^매일 06:30 · 다음: /).waitFor()

  // A draft that arrives while another automation is being edited opens only after that.
  await page.getByLabel('무엇을 언제 할까요?').fill('날마다 구울 빵을 또 알려 줘')
  await page.keyboard.press('Control+Enter')
  await app.button('고치기').click()
  await page.getByLabel('이름').fill('저녁 빵')
  await releaseDraft()
  await page.evaluate(`callEngine('checks.list', {})`) // answered after the draft
  expect(await page.getByLabel('이름').inputValue()).toBe('저녁 빵')
  // Cancelling the edit makes way for the draft that waited behind it, and a second cancel drops
  // that draft as well.
  await app.button('취소').click()
  await page.getByRole('form', { name: '만들기' }).waitFor()
  await app.button('취소').click()

  // Saving the form keeps what an agent changed meanwhile in the fields that the person did not edit.
  const [{ id = '' } = {}] = (await engine.call('checks.list', {})).checks
  const agentSaves = (title: string, schedule: string) =>
    engine.call('automations.save', { id, title, schedule, prompt: '구울 빵을 알려 주세요.' })
  // The person edits only the prompt, and this half-written change has to survive the reload. The
  // agent then moves the time from 06:30 to 06:00. After saving, the card must show the agent's
  // time together with the person's prompt.
  await app.button('고치기').click()
  await page.getByLabel('할 일').fill('구울 빵과 양을 알려 주세요.')
  await page.reload() // as after an update
  await app.button('자동화').click()
  await agentSaves('아침 빵', '0 6 * * *')
  await app.button('저장').click()
  await card.getByText(/^매일 06:00 · 다음: /).waitFor()
  await card.getByText('구울 빵과 양을 알려 주세요.').waitFor()
  // This puts the time and the prompt back. `runMessages` and the leaps below rely on both.
  await agentSaves('아침 빵', '30 6 * * *')
  await card.getByText(/^매일 06:30 · 다음: /).waitFor()

  // A missing entry gives NaN here, so the comparisons below would fail and not pass by accident.
  const nextAt = async () => Number((await engine.call('checks.list', {})).checks[0]?.nextAt)
  const readChat = async () => {
    const { phase, messages } = await engine.call('zun.history', {})
    return [phase, ...messages.map(({ text }) => text)]
  }
  const runMessages = ['⏰ 자동화 · 아침 빵\n\n구울 빵을 알려 주세요.', '오늘은 식빵이에요.']
  // One minute before the slot nothing may have run, so the chat is idle and without messages. The
  // next leap lands exactly on the slot.
  clock.leap((await nextAt()) - clock.now() - 60_000)
  expect(await readChat()).toEqual(['idle'])
  clock.leap(60_000)
  await card.getByText(/마지막: .+ 06:30 했어요/).waitFor()
  await expect.poll(readChat, { timeout: 30_000 }).toEqual(['idle', ...runMessages])

  // From 06:30 this leap passes three slots, after 1, 2 and 3 days, and ends around 18:30. Just
  // one run may make up for them, so the two messages appear once more and not three times. The
  // next run must then lie ahead of the clock.
  clock.leap(3.5 * DAY_MS)
  await expect.poll(readChat, { timeout: 30_000 }).toEqual(['idle', ...runMessages, ...runMessages])
  expect(await nextAt()).toBeGreaterThan(clock.now())

  await app.button('지우기').click()
  await page.getByText("자동화 '아침 빵'을 지울까요?").waitFor()
  // The question's button has the same name as the one on the card. The last one on the page
  // belongs to the question.
  await app.button('지우기').last().click()
  await page.getByText('아직 자동화가 없어요').waitFor()
})

test('what is half written stays while the AI reads or another automation is changed, and goes with its own', async () => {
  // The id equals the title, so the calls that are checked at the end can be read by name.
  const row = (title: string): CheckRow => ({
    id: title,
    title,
    schedule: '0 7 * * *',
    scheduleText: '매일 07:00',
    enabled: true,
    briefing: false,
    running: false,
    nextAt: null,
    lastRun: null,
    automation: { prompt: '구울 빵을 알려 주세요.' },
  })
  const view: ChecksView = { checks: [row('아침 빵'), row('저녁 빵')], briefingAt: '08:00', events: [] }
  // The function that releases the draft exists only once the page has asked for it. That is why
  // the test polls for the call before using it; earlier, this empty function would run without
  // any effect.
  let releaseDraft = () => {}
  const page = await app.open({
    'checks.list': () => view,
    'checks.toggle': () => view,
    'automations.save': () => view,
    'automations.remove': () => view,
    'automations.draft': () =>
      new Promise((resolve) => {
        releaseDraft = () =>
          resolve({ title: '간식', schedule: '0 9 * * *', scheduleText: '', prompt: '간식' })
      }),
  })
  await app.button('자동화').click()
  const sentence = page.getByLabel('무엇을 언제 할까요?')
  await sentence.fill('날마다 간식')
  // The example replaces what was written. Control+Z has to bring it back, so the replacement must
  // go through the browser's undo history; setting the value directly would lose it.
  await app.button('보안 점검').click()
  expect(await sentence.inputValue()).toContain('방화벽')
  await page.keyboard.press('Control+z')
  expect(await sentence.inputValue()).toBe('날마다 간식')
  await sentence.press('End')
  await page.getByRole('switch', { name: '아침 빵 켜기' }).click()
  await page.keyboard.type(' 둘')
  expect(await sentence.inputValue()).toBe('날마다 간식 둘')
  // The space went into the text, and did not press the switch again.
  expect(app.called('checks.toggle')).toHaveLength(1)
  await app.button('만들기').click()
  await page.keyboard.press('Control+a')
  // The person rewrites the sentence while the AI still reads the former one. The draft must
  // neither take the focus nor clear these newer words, even after it is saved.
  await page.keyboard.type('주말에는')
  await expect.poll(() => app.called('automations.draft')).toHaveLength(1)
  releaseDraft()
  await page.getByText('AI가 읽는 중').waitFor({ state: 'detached' })
  await page.keyboard.type(' 떡')
  await page.keyboard.press('Control+Enter')
  await app.button('저장').click()
  expect(await sentence.inputValue()).toBe('주말에는 떡')

  const edit = (title: string) =>
    page.getByRole('listitem', { name: title }).getByRole('button', { name: '고치기' }).click()
  const [name, prompt] = [page.getByLabel('이름'), page.getByLabel('할 일')]
  await edit('아침 빵')
  await prompt.fill('구울 빵과 양')
  // Pressing the edit button of the automation that is already open must not reset its form.
  // Opening another one sets the half-written form aside, and it returns once the other is saved.
  await edit('아침 빵')
  await edit('저녁 빵')
  await name.fill('밤 빵')
  await app.button('저장').click()
  await expect.poll(() => name.inputValue()).toBe('아침 빵')
  expect(await prompt.inputValue()).toBe('구울 빵과 양')
  await app.button('취소').click()
  // Typing without a click shows that the focus returns to the sentence when the last form closes.
  await page.keyboard.type('도')
  expect(await sentence.inputValue()).toBe('주말에는 떡도')
  expect(app.called('automations.save')).toMatchObject([{ title: '간식' }, { id: '저녁 빵', title: '밤 빵' }])

  // Every answer here is the same view, so the removed row is still in the list afterwards. The
  // form must close because its automation was removed, not because a row is missing.
  await edit('아침 빵')
  await name.fill('새벽 빵')
  await page.getByRole('listitem', { name: '아침 빵' }).getByRole('button', { name: '지우기' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '지우기' }).click()
  await sentence.waitFor()
})
