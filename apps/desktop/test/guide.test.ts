import { expect, test } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { PHONE } from './support/other-pc-page'

const app = new ApplicationPage()
const bubble = () => app.page.locator('[data-guide-step]')
const step = () => bubble().getAttribute('data-guide-step')
const loggedEvents = () =>
  app.page.evaluate(() =>
    JSON.parse(localStorage.getItem('pelmoria.guide.events.v1') ?? '[]').map(
      ({ guide, id, action, step: at }: Record<string, string>) => [guide, id, action, at],
    ),
  )

const approval = {
  id: 'a1',
  sessionKey: 'zun:pc',
  tool: 'Bash',
  summary: '할 일',
  input: { command: 'ls' },
  status: 'pending' as const,
}

test('the tour points at each thing as it comes into sight, and gives way to what waits for approval', async () => {
  const page = await app.open({}, { guide: true })
  await expect.poll(step).toBe('start-cards')
  expect(await bubble().innerText()).toContain('1/6')
  await page.getByRole('button', { name: /^발표자료/ }).click()
  expect(await app.messageBox().inputValue()).toBe('이 주제로 발표자료 5장을 만들어 줘. 주제: ')

  await expect.poll(step).toBe('composer')
  const wide = page.viewportSize()
  await page.setViewportSize(PHONE)
  await page.getByRole('tab', { name: '할 일' }).click()
  await expect.poll(step).toBe('team-chat') // At this width the tool covers the chat.
  await app.button('레일 닫기').click()
  if (wide) await page.setViewportSize(wide)
  await expect.poll(step).toBe('composer')
  await app.button('다음').press('Enter')
  await expect.poll(step).toBe('rail-tools')
  await expect.poll(() => page.locator(':focus').innerText()).toBe('다음')
  await app.tell({ type: 'approval.requested', approval })
  await expect.poll(step).toBe('approval-card')
  await page.getByRole('dialog').getByRole('button', { name: '다음' }).click()
  await expect.poll(() => bubble().count()).toBe(0)
  await app.tell({ type: 'approval.decided', approval: { ...approval, status: 'declined' } })
  await expect.poll(step).toBe('rail-tools')

  // Escape closes the guide only when no element has the focus.
  await app.messageBox().press('Escape')
  expect(await step()).toBe('rail-tools')
  await app.messageBox().blur()
  await page.keyboard.press('Escape')
  await expect.poll(() => bubble().count()).toBe(0)
  // Whether the start cards or the message box are found first depends on how fast the chat loads.
  expect(
    (await loggedEvents()).filter(([, id]: string[]) => id !== 'start-cards' && id !== 'composer'),
  ).toEqual([
    ['start', 'deck', 'try', undefined],
    ['tour', 'team-chat', 'shown', 4],
    ['tour', 'rail-tools', 'shown', 2],
    ['tour', 'approval-card', 'shown', 3],
    ['tour', 'approval-card', 'next', 3],
    ['tour', 'rail-tools', 'skipped', 2],
  ])
})

test('a tool introduces itself once, and the settings start it all over', async () => {
  const page = await app.open({ 'doc.list': () => ({ dir: '', docs: [] }) }, { guide: true })
  await app.button('건너뛰기').click()
  // A tab that the agent's result has opened shows that result first.
  await app.tell({ type: 'doc.changed', sessionKey: 'zun:pc' })
  await page.getByRole('region', { name: '문서' }).waitFor()
  expect(await page.getByRole('button', { name: '알겠어요' }).count()).toBe(0)
  await page.getByRole('tab', { name: '문서' }).click()
  await page.getByRole('tab', { name: '문서' }).click()
  const card = page.getByRole('region', { name: '문서' }).getByRole('region')
  await card.getByRole('button', { name: '해 보기' }).click()
  expect(await app.messageBox().inputValue()).toBe('우리 서비스 소개를 한 장짜리 문서로 정리해 줘')
  expect(await card.count()).toBe(0)

  await page.getByRole('tab', { name: '시트' }).click()
  await app.messageBox().fill('표')
  await page.getByRole('region', { name: '시트' }).getByRole('button', { name: '알겠어요' }).click()
  // Digits are sent as real key presses, which need the focus. Korean letters would be inserted without one.
  await page.keyboard.type('123')
  expect(await app.messageBox().inputValue()).toBe('표123')

  await page.locator('[data-guide=settings]').click()
  await app.button('처음부터 다시 보기').click()
  await expect.poll(() => page.getByRole('status').allInnerTexts()).toContain('다음 화면부터 다시 보여 줘요')
  await page.getByRole('switch', { name: '안내 보기' }).click()
  await app.button('대화로 돌아가기').click()
  await app.messageBox().waitFor()
  expect(await page.getByText('무엇을 만들고 싶어요?').count()).toBe(0)
})
