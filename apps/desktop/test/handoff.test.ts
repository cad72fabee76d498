// Long conversations that continue in new ones, in the application's page with a simulated engine.
import type { ChatMessage, SessionView, ThreadView } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { type Answers, ApplicationPage } from './support/application-page'
import { conversation, sessionView } from './support/records'

const app = new ApplicationPage()
const { button, tell } = app

const open = (sessions: SessionView[], answers: Answers) =>
  app.openConversation({ 'session.list': () => ({ sessions }), ...answers })
const longSession = (fields: Partial<SessionView> = {}) => sessionView({ contextTokens: 300_000, ...fields })

test('the person says whether a long conversation goes on in a new one, and can then follow it', async () => {
  const link = { key: 's2', title: '메뉴 · 이어서' }
  const messages: ChatMessage[] = [
    { id: '1', role: 'user', text: '[pelmoria 인계]', ts: 1, meta: { kind: 'handoff' } },
    { id: '2', role: 'assistant', text: '## 목표\n\n가게를 연다', ts: 2 },
    { id: '3', role: 'system', text: '메모를 넘겼어요', ts: 3, meta: { kind: 'handoff', handoff: link } },
  ]
  const received = { ...(messages[2] as ChatMessage), text: '이어 왔어요\n\n## 목표\n\n가게를 연다' }
  const due = longSession({ handoff: { state: 'due', dueAt: 1 } })
  let refuses = true
  const page = await open([due], {
    'session.history': ({ key }) => conversation({ key, messages: key === 's1' ? messages : [received] }),
    'session.handoff': () => {
      if (refuses) throw new Error('no')
      return { session: due }
    },
  })
  await button('이번엔 안 해').click()
  await page.getByRole('alert').filter({ hasText: '새 대화를 열지 못했어요' }).waitFor()
  refuses = false
  await button('지금').click()
  await expect.poll(() => page.getByRole('alert').count()).toBe(0)
  await expect
    .poll(() => app.called('session.handoff'))
    .toEqual([
      { key: 's1', action: 'skip' },
      { key: 's1', action: 'now' },
    ])

  await tell({ type: 'session.changed', session: sessionView({ ...link, updatedAt: 2 }) })
  const handoff = { state: 'done' as const, to: link.key, toTitle: link.title }
  await tell({ type: 'session.changed', session: longSession({ handoff }) })
  await page.getByText('새 대화 "메뉴 · 이어서"로 이어 갔어요').waitFor()
  const note = page.getByRole('heading', { name: '목표' })
  expect([await page.getByText('[pelmoria 인계]').count(), await note.isVisible()]).toEqual([0, false])
  await button('메뉴 · 이어서 열기').click()
  await note.waitFor()

  // The old conversation is folded below the new one, which is shown.
  await button('이어 오기 전 대화 1개').press('Enter')
  await button('메뉴').click()
  await page.getByText('메모를 넘겼어요').waitFor()
})

test('the person takes the last question and answer into a new conversation, and may change them first', async () => {
  const messages: ChatMessage[] = [
    { id: '1', role: 'user', text: '가'.repeat(1501), ts: 1 },
    { id: '2', role: 'assistant', text: '골랐어요', ts: 2 },
    { id: '3', role: 'user', text: '빌드 실패', ts: 3, meta: { kind: 'network', from: '동료' } },
  ]
  const gemini = longSession({
    handoff: { state: 'skipped' },
    provider: { id: 'gemini', locked: true, lacks: [] },
  })
  const answers: (() => void)[] = []
  await open([gemini], {
    'session.history': ({ key }) => conversation({ key, messages: key === 's1' ? messages : [] }),
    'session.create': async () => {
      await new Promise<void>((resolve) => answers.push(resolve))
      return { session: sessionView({ key: 'fresh', title: '새 대화' }) }
    },
  })
  const another = button('새 대화로 이어 가기')
  await another.click()
  await another.click()
  await button(/^타모/).click()
  await another.waitFor({ state: 'detached' })
  answers[0]?.()
  await expect.poll(() => app.called('session.setProvider')).toHaveLength(1)
  expect([answers.length, await app.messageBox().inputValue()]).toEqual([1, ''])

  await button(/^메뉴( |$)/).click()
  await another.click()
  await expect.poll(() => answers.length).toBe(2)
  answers[1]?.()
  const draft = `이전 대화에서 이어 가요.\n\n마지막 질문: ${'가'.repeat(1500)}…\n\n마지막 답: 골랐어요\n\n여기서 이어서 해 줘.`
  await expect.poll(() => app.messageBox().inputValue()).toBe(draft)
  expect(app.called('session.create').at(-1)).toEqual({ projectId: 'shop' })
  expect(app.called('session.setProvider').at(-1)).toEqual({ key: 'fresh', provider: 'gemini' })
})

test('a coordinator leads to its threads, and its list follows what they do', async () => {
  const thread: ThreadView = {
    id: 't',
    key: 's2',
    title: '간판',
    state: 'working',
    asking: 0,
    brief: null,
    lastReportAt: null,
    busy: false,
    projectId: 'shop',
  }
  const threadOf = { key: 's1', title: '메뉴', state: 'working' as const }
  const sign = sessionView({ key: 's2', title: '간판', threadOf })
  const page = await open([sessionView({ coordinator: true }), sign], {
    'session.threads': () => ({ threads: [thread] }),
  })
  await page.getByRole('tab', { name: '백그라운드' }).click()
  await page.getByRole('region', { name: '일하는 중' }).waitFor()
  thread.state = 'failed'
  await tell({ type: 'session.changed', session: sign })
  await page.getByRole('region', { name: '실패' }).getByRole('button', { name: '간판 열기' }).click()
  await expect.poll(() => page.locator('[aria-current]').textContent()).toBe('간판일하는 중')
})
