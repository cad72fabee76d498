// Mail in the started application, which is given only the address of the stand-in for Google.
import { realpathSync } from 'node:fs'
import path from 'node:path'
import { testGoogle } from '@pelmoria/engine/testing/google-fixture'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { keychainIn } from '@pelmoria/stand-ins/keychain'
import { expect, onTestFinished } from 'vitest'
import { followingBrowser } from './support/following-browser'
import { APPLICATION_NEEDS, StartedApplication } from './support/started-application'
import { SCREEN_NEEDS, VirtualScreen } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS)

const start = async (env: NodeJS.ProcessEnv) => {
  const folder = realpathSync(tempFolder())
  const bin = followingBrowser(folder)
  const screen = await VirtualScreen.open()
  // Later keys win over `env`. The folder of the following browser stands first in PATH, so its
  // commands are found before the system's.
  const application = new StartedApplication(folder, {
    ...env,
    ...(await keychainIn(path.join(folder, 'keychain'))),
    HOME: folder,
    DISPLAY: screen.display,
    PATH: `${bin}:${process.env.PATH}`,
  })
  // Registered before the page is awaited, so an application that never shows one is ended too. It
  // is first asked to end, then whatever is left is killed.
  onTestFinished(async () => {
    await application.end('SIGTERM')
    application.killAll()
    screen.close()
  })
  const page = await application.page()
  // Applies to every wait of the page below, since a started application answers more slowly than
  // a simulated one.
  page.setDefaultTimeout(60_000)
  return page
}

test('an account is linked in the settings, and its mail is read and answered in the tab', async () => {
  const google = await testGoogle()
  const box = google.mailbox()
  // Older than the thirty mails that follow (1001 to 1030), so it comes after them in the list.
  box.addMail({ from: '옛 손님 <old@example.com>', subject: '둘째 쪽의 메일', at: 1000 })
  for (let n = 1; n <= 30; n++) box.addMail({ from: 'pay@example.com', subject: `정산 ${n}`, at: 1000 + n })
  // Reply-To differs from the sender, which shows whom the answer goes to: it must be 정하은, not the
  // no-reply address.
  const { threadId } = box.addMail({
    from: '동네예약 <no-reply@example.com>',
    headers: { 'Reply-To': '정하은 <haeun@example.com>' },
    subject: '케이크 문의',
    text: '토요일에 찾아갈 수 있을까요?',
  })
  const page = await start(google.env)
  // Several buttons may match at once, and the last one in the document is pressed.
  const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).last().click()

  await press(/사용 중/)
  await page.getByLabel('OAuth 클라이언트 JSON').fill(google.clientJson)
  await page.locator('#google').getByRole('button', { name: '등록' }).click()
  await page.getByLabel('구글 계정 이름표').fill('가게')
  await press('구글 계정 추가')
  // The linked address has to appear in two places, the list of accounts and the connections.
  await page.getByRole('list', { name: '연결한 구글 계정' }).getByText(google.email).waitFor()
  await page.locator('#zun-connections').getByText(google.email).waitFor()

  await page.getByRole('button', { name: /돌아가기/ }).click()
  await page.getByRole('tab', { name: '메일' }).click()
  const tab = page.getByRole('region', { name: '메일', exact: true })
  // Exact, because '정산 2' is also the start of '정산 20' to '정산 29'. It is the second oldest of the
  // thirty, so scrolling to it nears the end of the list and the next page gets loaded.
  await tab.getByText('정산 2', { exact: true }).scrollIntoViewIfNeeded()
  await tab.getByText('둘째 쪽의 메일').waitFor()
  await press(/케이크 문의/)
  await tab.getByRole('article').getByText('토요일에 찾아갈 수 있을까요?').waitFor()

  await press('답장 쓰기')
  await tab.getByLabel('본문').fill('네, 준비해 둘게요.')
  await tab
    .locator('input[type=file]')
    .setInputFiles({ name: '메뉴판.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF') })
  // The thread is left and opened again before anything is saved, so the text and the file must
  // both outlast that.
  await press('목록으로')
  await press(/케이크 문의/)
  await press('저장')
  // The file can be downloaded only from the saved draft, so this also waits for the save to end
  // before sending.
  await tab.getByRole('button', { name: '메뉴판.pdf 내려받기' }).waitFor()
  await tab.getByRole('button', { name: '보내기' }).click()
  const question = tab.getByRole('alertdialog')
  await question.getByText("'가게'에서 정하은 <haeun@example.com> 보낼까요?").waitFor()
  // The first press only asks; nothing may have left the mailbox yet.
  expect(box.sent()).toEqual([])
  // Looked up inside the question, since the tab has a '보내기' button of its own.
  await question.getByRole('button', { name: '보내기' }).click()
  await tab.getByText('보냈어요').waitFor()
  // The same `threadId` shows that the answer joined the customer's thread and did not start a new
  // one.
  expect(box.sent()).toMatchObject([
    {
      threadId,
      to: '정하은 <haeun@example.com>',
      subject: 'Re: 케이크 문의',
      text: '네, 준비해 둘게요.',
      files: ['메뉴판.pdf'],
    },
  ])
})
