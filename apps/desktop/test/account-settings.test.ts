// The settings of the cloud account, in the built pages.
import { OFF, SIGNED_OUT } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { type Answers, ApplicationPage } from './support/application-page'

const app = new ApplicationPage()

/**
 * Opens the page with scripted answers and returns only the account region, so that the locators
 * of a test cannot match a button or text elsewhere on the page.
 */
const open = async (answers: Answers) => {
  const page = await app.open(answers)
  await app.button(/사용 중/).click()
  return page.getByRole('region', { name: 'pelmoria 계정' })
}

test('without a cloud a line says so, and nothing can be pressed', async () => {
  const section = await open({
    'auth.status': () => SIGNED_OUT,
    'remote.status': () => OFF,
    'pcs.me': () => ({ name: '노트북', pcId: null, relayHostId: null }),
  })
  await section.getByText('계정 서버가 설정되어 있지 않아서').waitFor()
  expect(await section.locator('button, input').count()).toBe(0)
})

test("without a cloud the team chat's sign-in says so too", async () => {
  const page = await app.open({ 'auth.signIn': () => SIGNED_OUT })
  // The order matters: the sign-in button is pressed after the team chat has been opened.
  for (const name of ['팀 채팅', 'pelmoria에 로그인']) await app.button(name).click()
  await page.getByRole('dialog').getByText('계정 서버가 설정되어 있지 않아서').waitFor()
})

test('a refused switch stays off and tells why; a device is revoked only after a question', async () => {
  const phone = { id: 'phone', label: '내 폰', pairedAt: 1, lastSeenAt: null, connected: false }
  // The scripted remote.status lists this phone until a remote.revoke call has been recorded, so
  // the list changes only through the revocation itself.
  const section = await open({
    'auth.status': () => ({ signedIn: true, email: null, userId: 'me' }),
    'pcs.me': () => ({ name: '노트북', pcId: 'laptop', relayHostId: 'laptop', isMain: true }),
    'remote.status': () => ({
      ...OFF,
      devices: app.called('remote.revoke').length > 0 ? [] : [phone],
    }),
    'remote.setEnabled': () => Promise.reject(new Error('pc_not_registered')),
    'remote.revoke': () => OFF,
  })
  await section.getByText('로그인됨으로 로그인했어요').waitFor()
  await section.getByRole('switch').click()
  await section.getByRole('alert').getByText('pc_not_registered').waitFor()
  // The engine rejected the call, so the switch must not keep the position that the click asked
  // for.
  expect(await section.getByRole('switch').isChecked()).toBe(false)

  // The first two presses ask and cancel, the last two ask and confirm. The single recorded
  // revocation below proves that cancelling sent nothing.
  for (const name of ['내 폰 해제', '취소', '내 폰 해제', '해제']) await app.button(name).click()
  await section.getByText('연결된 기기').waitFor({ state: 'detached' })
  expect(app.called('remote.revoke')).toEqual([{ id: 'phone' }])
})

test("what is typed into this PC's name while the last one is being saved stays", async () => {
  let pc = { name: '노트북', pcId: 'laptop', relayHostId: 'laptop', isMain: true }
  // Holds the rename open: the scripted answer waits for this promise until the test calls
  // answer().
  let answer = () => {}
  const asked = new Promise<void>((resolve) => (answer = resolve))
  const section = await open({
    'auth.status': () => ({ signedIn: true, email: null, userId: 'me' }),
    'pcs.me': () => pc,
    'remote.status': () => OFF,
    'pcs.rename': async (wish) => {
      await asked
      pc = { ...pc, ...wish }
      return pc
    },
  })
  const field = section.getByRole('textbox', { name: '이 PC 이름' })
  await field.fill('작업실')
  await field.press('Enter')
  // The save of "작업실" is still pending here, so the field and the name in the coming answer
  // differ.
  await field.pressSequentially(' 3층')
  answer()
  // The save button can be pressed again once the answer has arrived and the field differs from
  // the saved name. Reading the field before that would prove nothing.
  await expect.poll(() => app.button('저장').isEnabled()).toBe(true)
  expect(await field.inputValue()).toBe('작업실 3층')
})
