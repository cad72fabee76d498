// The settings in the started application, with the real agent program. The model, the vendor's login service and the
// person are simulated.
import { mkdirSync, realpathSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { startLoginService } from '@pelmoria/engine/testing/login-service'
import { writeLogin } from '@pelmoria/engine/testing/logins'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { claudeProgram } from '@pelmoria/stand-ins/claude-program'
import { expect } from 'vitest'
import { openWithAgent } from './support/agent-application'
import { APPLICATION_NEEDS } from './support/started-application'
import { SCREEN_NEEDS } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS)

/** Returns a folder with a `claude` that runs the real program, except that a sign-in ends at once with Ann's login. */
const claudeSigningInAsAnn = (folder: string): string => {
  const bin = path.join(folder, 'bin')
  const login = writeLogin('ann', path.join(folder, 'ann'))
  mkdirSync(bin)
  // A call that begins with "auth login" copies the prepared credentials into the folder named by
  // CLAUDE_CONFIG_DIR and ends. Other calls pass their arguments on unchanged. With exec the shell
  // is replaced, so the caller gets the exit status of cp or of the real program. The mode makes
  // the file executable.
  writeFileSync(
    path.join(bin, 'claude'),
    `#!/bin/sh
[ "$1 $2" = "auth login" ] && exec cp '${login}/.credentials.json' "$CLAUDE_CONFIG_DIR"
exec '${claudeProgram()}' "$@"\n`,
    { mode: 0o700 },
  )
  return bin
}

/**
 * Each word in the script leads to one file write and then a sentence, so a test picks the tool
 * call by the word it sends. The login service must be running before the application opens, since
 * its address goes into the environment.
 */
const open = async () => {
  const folder = realpathSync(tempFolder())
  const write = (name: string) => ({
    tool: 'Write',
    input: { file_path: path.join(folder, name), content: '글' },
  })
  const script = {
    편지: [write('letter.txt'), '편지를 썼어요.'],
    메모: [write('memo.txt'), '메모를 썼어요.'],
  }
  const { url } = await startLoginService()
  return openWithAgent(folder, script, {
    env: { PELMORIA_LOGIN_API: url },
    programs: claudeSigningInAsAnn(folder),
  })
}

test('the mode chosen in the settings decides whether the next call gets a card', async () => {
  const { page, button } = await open()
  // Chooses the mode and returns to the conversation before sending, so the message is the first
  // one under that mode.
  const sayInMode = async (mode: string, text: string) => {
    await button(/사용 중/).click()
    await page.getByRole('radio', { name: mode }).check()
    await button('대화로 돌아가기').click()
    await page.getByRole('textbox', { name: '메시지 입력' }).fill(text)
    await page.keyboard.press('Enter')
  }

  await sayInMode('하나하나 묻기', '메모')
  await page
    .getByRole('region', { name: /^승인 요청/ })
    .getByRole('button', { name: '거절', exact: true })
    .click()
  // The scripted sentence follows a refusal too. It shows that the turn went on, not that the memo
  // was written.
  await page.getByText('메모를 썼어요.').waitFor()

  // Nothing here answers a card, so the sentence can appear only if the write went through without
  // one.
  await sayInMode('모두 허용', '편지')
  await page.getByText('편지를 썼어요.').waitFor()
})

test('an account, a tool server and an app are added and removed', async () => {
  const { page, button, model } = await open()
  await page.getByText('0개 중 · 자동 전환 켜짐').click()
  await button('Claude 계정 추가').click()
  await page.getByRole('listitem', { name: '계정 A' }).getByText('an***@example.com').waitFor()
  await page.getByRole('switch', { name: '자동 전환' }).uncheck()
  await button('대화로 돌아가기').click()
  // The line in the conversation repeats both changes made in the settings: one account, and
  // automatic switching off.
  await page.getByText('1개 중 · 자동 전환 꺼짐').click()
  await button('빼기').click()
  await page.getByText('아직 추가한 계정이 없어요').waitFor()

  const servers = page.getByRole('region', { name: '내 MCP 서버' })
  const name = servers.getByRole('textbox', { name: '이름' })
  const address = servers.getByRole('textbox', { name: '주소' })
  await name.fill(' my-server ')
  // A refused address leaves the form as it was. The name is not typed again below, yet the next
  // attempt succeeds.
  await address.fill('no address')
  await address.press('Enter')
  await servers.getByText(/^하지 못했어요 · /).waitFor()
  await address.fill(`${model.url}/mcp`)
  await button('추가').click()
  await servers.getByText(`HTTP · ${model.url}/mcp`).waitFor()
  // Once the server is added the name field is empty again, unlike after the failure.
  expect(await name.inputValue()).toBe('')
  await button('삭제').click()
  await page.getByRole('dialog', { name: 'my-server 서버를 지울까요?' }).getByText('삭제').click()
  await servers.getByText('추가한 서버가 없어요').waitFor()

  await button('앱 화면 열기').click()
  const tax = page.getByRole('listitem', { name: 'TaxPelmoria' })
  await tax.getByRole('button', { name: '설치' }).click()
  await tax.getByRole('region', { name: 'TaxPelmoria 설정' }).waitFor()
  // Leaves the apps screen and returns, so the installed state has to outlast the screen that
  // showed it.
  await button(/^타모/).click()
  await button('앱').click()
  // The button with the dots opens the question, and the one without them confirms the removal.
  await tax.getByRole('button', { name: '제거…' }).click()
  await button('제거').click()
  await tax.getByRole('button', { name: '설치' }).waitFor()
})
