// Several conversations side by side in the application's page, with a simulated engine.
import { expect, test } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { conversation, message, sessionView, subagentView } from './support/records'
import { dragBeside } from './support/side-panel'

const app = new ApplicationPage()
const { button } = app
const chat = (name: string) => app.page.getByRole('region', { name, exact: true })
const isWritingIn = (name: string) =>
  chat(name)
    .locator('textarea')
    .last()
    .evaluate((box) => box.matches(':focus'))
const chatNames = () =>
  app.page
    .locator('[data-conversation] > section')
    .evaluateAll((regions) => regions.map((region) => region.getAttribute('aria-label')))

const sessions = ['메뉴', '간판', '전단', '장부'].map((title, at) =>
  sessionView({ key: `s${at + 1}`, title }),
)

test('at most three panels stand beside the main conversation, which is never one of them', async () => {
  await app.openConversation({ 'session.list': () => ({ sessions }) })
  await dragBeside(button('메뉴'))
  expect(await chatNames()).toEqual(['가게'])

  for (const name of ['간판', '전단', /^타모 나만/, '간판', '장부']) await dragBeside(button(name))
  await button('중요도').click() // a click in the sidebar, which must not take the focus
  expect(await isWritingIn('가게 · 장부')).toBe(true)
  expect(await chatNames()).toEqual(['가게', '타모 · 이 PC에서 일해요', '가게 · 간판', '가게 · 장부'])

  // The other panels keep their state when one of them becomes the main conversation.
  await chat('가게 · 장부').getByRole('button', { name: '도구 더 보기' }).click()
  await chat('가게 · 장부').getByRole('menuitem', { name: '정보' }).click()
  await button('간판').click()
  await button('메뉴').click()
  expect(await chatNames()).toEqual(['가게', '타모 · 이 PC에서 일해요', '가게 · 장부'])
  expect(await chat('정보').isVisible()).toBe(true)

  await app.tell({ type: 'session.removed', key: 's4' })
  await button('타모 패널 닫기').click()
  expect(await chatNames()).toEqual(['가게'])
  expect(await isWritingIn('가게')).toBe(true)
})

test('panels count as on screen only while they are drawn', async () => {
  const subagent = subagentView()
  const page = await app.open({
    'session.list': () => ({ sessions: [sessionView({ subagents: [subagent] })] }),
    'session.subagent': () => ({ subagent, messages: [] }),
  })
  await page.addInitScript(`pelmoriaShell.notices = {
    viewing: ({ sessions }) => { globalThis.viewing = sessions },
    onOpen: () => () => {},
  }`)
  await page.reload()
  const viewing = () => page.evaluate('viewing')
  await button('가게').click()
  await dragBeside(button('메뉴'))
  await expect.poll(viewing).toEqual(['zun', 's1'])
  await button(/^가격 비교/).click()
  await expect.poll(viewing).toEqual([])
  await button(/^타모/).click()
  await expect.poll(viewing).toEqual(['zun', 's1'])

  // Two conversations leave no room for a wide tab. It covers its chat until the person selects the conversation again.
  await chat('타모').getByRole('tab', { name: '문서' }).click()
  await expect.poll(viewing).toEqual(['s1'])
  await button(/^타모/).click()
  await expect.poll(viewing).toEqual(['zun', 's1'])
})

test('the assistant starts over only while it rests, and a refusal is told', async () => {
  const page = await app.open({
    'zun.history': () => conversation({ messages: [message({ text: '안녕' })], held: 1 }),
    'zun.new': () => ({ ok: false }),
  })
  expect(await button('새 대화').isDisabled()).toBe(true)
  await app.tell({ type: 'phase', sessionKey: 'zun:pc', phase: 'idle', held: 0, background: 1 })
  // The button for a new conversation lies under the close button of the tool. A double click must not press it.
  await page.getByRole('tab', { name: '할 일' }).click()
  await button('레일 닫기').dblclick()
  expect([await isWritingIn('타모'), app.called('zun.new')]).toEqual([true, []])
  await button('새 대화').click()
  await page.getByRole('alert').getByText('타모가 하던 일을 마치면 새 대화를 열 수 있어요').waitFor()
})
