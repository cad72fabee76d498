import { expect, test } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { SCREENS } from './support/screens'

const app = new ApplicationPage()

test('a check goes out as it was picked, and an agent is cut off only after a question', async () => {
  await SCREENS['the dispatch screen']?.(app)
  const { page } = app
  const choose = (name: string, label: string) =>
    page.getByRole('combobox', { name, exact: true }).selectOption({ label })
  const paramsOf = (method: string) =>
    app.calls.filter(([name]) => name === method).map(([, params]) => params)
  app.answers['dispatch.order'] = () => Promise.reject(new Error('지시함: the central stopped'))
  app.answers['dispatch.revoke'] = () => ({ ok: true })

  await choose('개수', '50개')
  await choose('점검', '앱 로그')
  await page.getByText('앱 로그가 없어요').waitFor()
  expect(await app.button('점검 보내기').isDisabled()).toBe(true)
  await choose('점검', '오류 기록')
  await app.button('점검 보내기').click()
  await page.getByRole('alert').getByText('the central stopped').waitFor()
  expect(paramsOf('dispatch.order')).toEqual([
    { agent: 'a1', action: 'events.recent', args: { log: 'System', count: 50 } },
  ])

  await app.button('끊기').click()
  const agree = page.getByLabel("'부산 지점' 에이전트를 끊을까요?").getByRole('button', { name: '끊기' })
  await agree.waitFor()
  expect(paramsOf('dispatch.revoke')).toEqual([])
  await agree.click()
  await expect.poll(() => paramsOf('dispatch.revoke')).toEqual([{ agent: 'a1' }])
})
