// A tag and the decision box in the started application, with the real agent program.
import { mkdirSync } from 'node:fs'
import path from 'node:path'
import { tempFolderOutsideGit } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { expect } from 'vitest'
import { openWithAgent } from './support/agent-application'
import { APPLICATION_NEEDS } from './support/started-application'
import { SCREEN_NEEDS } from './support/virtual-screen'

/**
 * One test follows a task from a tag in one project's chat to a thread in another project, and its
 * approval card through the decision box. The model's answers are scripted, while the program that
 * runs the tools is real.
 */
const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS)

test('a tagged project gets a thread, whose card is put off and then decided from the box', async () => {
  const folder = tempFolderOutsideGit()
  // The task is word for word the first key of the script below, so the thread that this call
  // starts gets the answer with the secret file.
  const start = {
    tool: 'mcp__pelmoria-coordinator__thread_start',
    input: { title: '정산', task: '설정을 읽어 주세요', project: '장부' },
  }
  const { application, page, button } = await openWithAgent(folder, {
    // Reading a secret file needs approval in every mode.
    '설정을 읽어 주세요': [{ tool: 'Bash', input: { command: 'cat .env' } }, '다 읽었어요.'],
    '[조율 메모': ['보고를 받았어요.'],
    // Must be the last entry, since the thread's task contains this word too.
    맡겨: [start, '스레드에 넘겼어요.'],
  })
  await button('결정함').waitFor()
  for (const name of ['가게', '장부']) {
    const dir = path.join(folder, name)
    mkdirSync(dir)
    await page.evaluate(`pelmoria.call('project.add', ${JSON.stringify({ dir })})`)
  }
  for (const name of ['프로젝트', '가게']) await button(name).click()
  await page.getByRole('navigation').getByRole('button', { name: '새 대화', exact: true }).click()

  const box = page.getByRole('region', { name: '가게', exact: true }).getByRole('textbox')
  // "#장" is only the beginning of 장부. The option must be visible before Enter, or the first press
  // would send the unfinished tag instead of picking.
  await box.fill('맡겨 줘 #장')
  await page.getByRole('option', { name: /^#장부/ }).waitFor()
  for (const _ of ['pick', 'send']) await box.press('Enter')
  await button('정산 열기').first().click()
  await page.getByRole('region', { name: '장부', exact: true }).getByText('보낸 일').waitFor()

  await button('결정함 기다리는 것 1개').click()
  for (const name of ['미루기', '다음 주']) await button(name).click()
  await page.getByText('까지 미뤘어요').waitFor()
  await button('결정함').waitFor()
  // The card can still be opened and approved although it was put off until next week.
  for (const name of ['카드 보기', '올리기']) await button(name).click()
  await page.getByText('기다리는 것이 없어요').waitFor()

  await page.getByRole('navigation').getByRole('button', { name: /^정산/ }).click()
  // The script says this only after its Bash step, so the approval really reached the waiting
  // thread.
  await page.getByText('다 읽었어요.').waitFor()
  expect(await application.end('SIGTERM')).toBe(0)
})
