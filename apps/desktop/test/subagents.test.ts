// Sub-agents of an agent, in the application's page.
import { expect, test } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { conversation, message, sessionView, subagentView } from './support/records'

const app = new ApplicationPage()

test('a sub-agent is opened from its conversation, read while it works, and told something through it', async () => {
  const helper = subagentView({ id: 'a4', title: '' })
  const failed = subagentView({ id: 'a2', title: '사진 찾기', status: 'failed' })
  const subagents = [failed, subagentView(), helper]
  const page = await app.openConversation({
    'session.list': () => ({ sessions: [sessionView({ subagents })] }),
    'session.history': ({ key }) =>
      conversation({ key, messages: [message({ role: 'user', text: ' 새  메뉴판\n만들기 ' })] }),
    'session.subagent': () => ({
      subagent: { ...helper, title: '메뉴 정리' },
      messages: [message({ text: '보는 중이에요' })],
    }),
    'session.send': () => ({ messageId: 'm', files: 0 }),
  })
  await page.getByRole('tab', { name: '백그라운드' }).click()
  const tab = page.getByRole('region', { name: '백그라운드' })
  await tab.getByRole('button', { name: '완료 1' }).click()
  expect(await tab.getByRole('listitem').allTextContents()).toEqual(['a4', '가격 비교', '사진 찾기실패'])

  await tab.getByRole('button', { name: '진행 중 a4' }).click()
  const screen = page.getByRole('region', { name: '메뉴 정리' })
  await screen.getByText('보는 중이에요').waitFor()
  await screen.getByText('하위 작업 중').waitFor()
  await page.keyboard.type('가격도 적어 줘')
  await page.keyboard.press('Enter')
  await screen.getByText('"새 메뉴판 만들기" 대화로 보냈어요').waitFor()
  expect(app.called('session.send')).toEqual([
    { key: 's1', text: '가격도 적어 줘', now: true, subagent: { id: 'a4', title: '메뉴 정리' } },
  ])

  await screen.getByRole('button', { name: '대화로 돌아가기' }).click()
  await page.getByRole('region', { name: '가게', exact: true }).waitFor()
})
