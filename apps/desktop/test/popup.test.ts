// The page of the approval pop-up, with a simulated desktop shell.
import type { Approval, PopupCard } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { conversation } from './support/records'

const { openBuilt, openConversation } = new ApplicationPage()

const BRIDGE = `globalThis.pelmoriaShell = { approvalPopup: {
  ...Object.fromEntries(['cards', 'decide', 'begin', 'open', 'close', 'size'].map((name) => [name, (...args) => shell(name, args)])),
  onCards: (listener) => ((globalThis.push = listener), () => {}),
} }`

const card = (id: string, more?: Partial<Approval>, project: string | null = '가게'): PopupCard => ({
  approval: {
    id,
    sessionKey: 'project:1',
    tool: 'Bash',
    summary: `명령 ${id} 실행`,
    input: { command: 'npm run build' },
    status: 'pending',
    ...more,
  },
  where: { project, title: '메뉴' },
})

const open = async (cards: PopupCard[]) => {
  const shell = {
    cards: () => cards,
    decide: vi.fn(),
    begin: vi.fn(),
    open: vi.fn(),
    close: vi.fn(),
    size: vi.fn(),
  }
  const page = await openBuilt('popup.html', {
    viewport: { width: 400, height: 700 },
    prepare: async (page) => {
      await page.exposeFunction('shell', (name: keyof typeof shell, args: []) => shell[name](...args))
      await page.addInitScript(`globalThis.now = 0; performance.now = () => now; ${BRIDGE}`)
    },
  })
  await page.getByRole('main', { name: '승인 요청' }).waitFor()
  return {
    page,
    shell,
    button: (name: string) => page.getByRole('button', { name, exact: true }),
    push: (cards: PopupCard[]) => page.evaluate(`push(${JSON.stringify(cards)})`),
    pass: (ms: number) => page.evaluate(`now += ${ms}`),
  }
}

test('a card that has just appeared takes no answer, and a refused answer is told', async () => {
  const { page, shell, button, push, pass } = await open([card('a'), card('b'), card('c', {}, null)])
  await button('다음 요청').click()
  await page.getByText('승인 요청 2 / 3').waitFor()
  await pass(599)
  await button('거절').click()
  await pass(1)
  shell.decide
    .mockResolvedValueOnce({ ok: false })
    .mockResolvedValueOnce({ ok: false, message: '이미 끝났어요' })
  await button('올리기').click()
  await page.getByText('답하지 못했어요. 대화에서 다시 해 주세요.').waitFor()
  await button('올리기').click()
  await page.getByText('이미 끝났어요').waitFor()

  await push([card('a'), card('c', {}, null)])
  await page.getByRole('heading', { name: '메뉴', exact: true }).waitFor()
  await button('거절').click()
  await button('대화 열기').click()
  await expect.poll(() => shell.open.mock.calls).toEqual([['c']])
  expect(shell.decide.mock.calls).toEqual(Array(2).fill(['b', 'approve', undefined]))
  expect(await page.getByRole('alert').count()).toBe(0)
})

test('it offers a grant but no editing, and tells the shell how tall it is', async () => {
  const { page, shell, button, push } = await open([card('a')])
  await page.getByRole('heading', { name: '가게 · 메뉴' }).waitFor()
  expect(await button('고쳐서 올리기').or(button('다음 요청')).count()).toBe(0)

  const summary = `긴 글\n${'줄\n'.repeat(99)}`
  await push([
    card('b', { summary, input: { command: summary }, rememberPcOnly: true, grantOffer: '늘 허용' }),
  ])
  await button('늘 허용').waitFor()
  await expect.poll(() => shell.size.mock.lastCall?.[0]).toBeGreaterThan(560)
  expect(shell.size.mock.lastCall?.[0]).toBeLessThan(700)
  await button('닫기 — 카드는 대화에 그대로 있어요').click()
  await expect.poll(() => shell.close).toHaveBeenCalled()
})

test('a mail reply is edited in its conversation, so nothing typed here can be lost', async () => {
  const input = { accountId: 'shop', messageId: 'm', draftVersion: 1, body: '네' }
  const { page, shell, button } = await open([card('a', { tool: 'mail:reply', input })])
  await button('고치기').click()
  await expect.poll(() => shell.open.mock.calls).toEqual([['a']])
  expect([await page.getByRole('textbox').count(), shell.decide.mock.calls]).toEqual([0, []])
})

test('an answer that is begun here also stands in its conversation', async () => {
  const question = { question: '무슨 색으로 할까요?', options: [{ label: '파랑' }] }
  const asked = card('a', { tool: 'AskUserQuestion', input: { questions: [question] } })
  const history = conversation({ key: 'project:1', approvals: [asked.approval] })
  const chat = await openConversation(
    { 'session.history': () => history },
    {
      script:
        'pelmoriaShell.approvalPopup = { onBegun: (listener) => ((globalThis.begin = listener), () => {}) }',
    },
  )
  const { page, shell } = await open([asked])
  shell.begin.mockImplementation((...begun) => chat.evaluate(`begin(...${JSON.stringify(begun)})`))

  const ownWords = '무슨 색으로 할까요? — 직접 적기'
  await page.getByRole('textbox', { name: ownWords }).pressSequentially('초록')
  await expect.poll(() => chat.getByRole('textbox', { name: ownWords }).inputValue()).toBe('초록')
})

test.each(['by key', 'with the mouse'])('after a refusal %s no key allows the next request', async (how) => {
  const ids = ['a', 'b', 'c', 'd']
  const left = () => ids.map((id) => card(id, { rule: 'npm' }))
  const { page, shell, button, push, pass } = await open(left())
  shell.decide.mockImplementation((id) => {
    ids.splice(ids.indexOf(id), 1)
    return push(left()).then(() => ({ ok: true }))
  })
  const answer = async (name: string) => {
    await pass(600)
    const isFocused = () => button(name).evaluate((element) => element.matches(':focus'))
    if (how === 'by key') {
      while (!(await isFocused())) await page.keyboard.press('Tab')
      await page.keyboard.press('Enter')
    } else await button(name).click()
    await page.getByText(`승인 요청 1 / ${ids.length}`).waitFor()
  }
  await answer('올리기')
  await answer('거절')
  for (const key of ['Enter', 'Space', 'Enter', 'Space']) {
    await pass(600)
    await page.keyboard.press(key)
  }
  expect(shell.decide.mock.calls).toEqual([
    ['a', 'approve', undefined],
    ['b', 'decline', undefined],
  ])
})
