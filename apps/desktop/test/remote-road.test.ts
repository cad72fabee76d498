// This PC used from elsewhere: the started application with the real agent program, which knows only the addresses of
// the stand-in servers.
import { randomBytes } from 'node:crypto'
import { readFileSync, realpathSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { fields } from '@pelmoria/contract'
import { openEngine } from '@pelmoria/engine/testing/open-engine'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { loadOrCreateHostKeys } from '@pelmoria/relay'
import type { StandInCloud } from '@pelmoria/stand-ins/cloud'
import { createPhone } from '@pelmoria/stand-ins/phone'
import { PNG } from 'pngjs'
import { expect } from 'vitest'
import { openWithAgent } from './support/agent-application'
import { followingBrowser } from './support/following-browser'
import { APPLICATION_NEEDS } from './support/started-application'
import { testCloud } from './support/test-cloud'
import { SCREEN_NEEDS } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS)

/** Random pixels cannot be compressed, so the file is too large for one chunk. */
const photo = PNG.sync.write(
  Object.assign(new PNG(), { width: 1200, height: 1000, data: randomBytes(4_800_000) }),
)

const start = async (cloud: StandInCloud) => {
  const folder = realpathSync(tempFolder())
  const memo = path.join(realpathSync(tempFolder()), 'memo.txt')
  const shot = path.join(path.dirname(memo), 'shot.png')
  writeFileSync(shot, photo)
  const script = {
    메모: [
      { tool: 'Write', input: { file_path: memo, content: '멀리서' } },
      `메모를 썼어요.\n\n![사진](${shot})`,
    ],
  }
  const { page, button } = await openWithAgent(folder, script, {
    env: cloud.env,
    programs: followingBrowser(folder),
  })
  /** Signs in, and leaves the settings open. */
  const signIn = async () => {
    await page.getByText('0개 중 · 자동 전환 켜짐').click()
    await page.getByRole('link', { name: 'pelmoria 계정·다른 기기' }).click()
    await button('pelmoria에 로그인').click()
    await page.getByText('메인 컴퓨터', { exact: true }).waitFor()
  }
  const switchOn = async () => {
    await page.getByRole('switch', { name: /다른 기기에서 쓰기/ }).click()
    await expect.poll(() => cloud.pcs.some((pc) => pc.remote_enabled)).toBe(true)
  }
  return { page, button, memo, shot, signIn, switchOn }
}

test('the person signs in and pairs a phone, which chats and approves a card', async () => {
  const cloud = await testCloud()
  const { page, button, memo, shot, signIn, switchOn } = await start(cloud)
  await signIn()
  await switchOn()

  const phone = createPhone(cloud)
  const { code, paired } = await phone.requestPairing(String(cloud.pcs[0]?.id))
  const consent = page.getByRole('dialog', { name: '내 휴대폰이(가) 이 PC에 연결하려고 해요' })
  expect((await consent.innerText()).replace(/\D/g, '')).toBe(code)
  await button('허락').click()
  const link = await phone.connect(await paired())
  await page.getByText('지금 연결됨').waitFor()
  await button('대화로 돌아가기').click()

  const receivedEvent = (type: string) => link.events.find((event) => event.type === type)
  await link.call('approval.setMode', { mode: 'ask' })
  await link.call('zun.send', { text: '메모' })
  await expect.poll(() => receivedEvent('approval.requested')).toBeDefined()
  const { id } = fields(receivedEvent('approval.requested')?.approval)
  await link.call('approval.decide', { id, decision: 'approve' })
  await expect.poll(() => receivedEvent('turn.ended')).toMatchObject({ status: 'done' })
  const history = await link.call<{ key: string }>('zun.history')
  expect(JSON.stringify(history)).toContain('메모를 썼어요.')
  const piece = await link.call('media.readChunk', { sessionKey: history.key, path: shot, offset: 4_200_000 })
  expect(piece).toEqual({
    data: photo.toString('base64', 4_200_000),
    size: photo.length,
    mediaType: 'image/png',
  })
  expect(readFileSync(memo, 'utf8')).toBe('멀리서')

  // The window shows this conversation, but the person is elsewhere. So the card was also sent as a push message, and
  // withdrawn later.
  await expect
    .poll(() => cloud.traffic.received('push_self').map(({ body }) => body))
    .toEqual([false, true].map((closing) => ({ kind: 'wait', ref: id, closing })))

  await page.getByText('0개 중 · 자동 전환 켜짐').click()
  await button('로그아웃').click()
  await link.closed
})

test('two applications pair in their windows, and one works on the other and comes back', async () => {
  const cloud = await testCloud()
  const [here, there] = await Promise.all([start(cloud), start(cloud)])
  await there.signIn()
  await there.page.getByRole('textbox', { name: '이 PC 이름' }).fill('작업실')
  await there.page.keyboard.press('Enter')
  await there.page.getByText('저장했어요').waitFor()
  await there.switchOn()
  await there.page.evaluate("pelmoria.call('approval.setMode', { mode: 'ask' })")
  await here.signIn()

  const { page, button } = here
  await button('대화로 돌아가기').click()
  await button(/^PC 고르기/).click()
  await page.getByRole('menu', { name: '내 PC' }).getByText('작업실').click()
  const code = /\d{3} \d{3}/
  const shown = await page.getByRole('dialog').getByText(code).innerText()
  expect(await there.page.getByRole('dialog').getByText(code).innerText()).toBe(shown)
  await there.button('허락').click()

  await button('PC 고르기: 작업실').waitFor()
  await page.getByRole('textbox', { name: '메시지 입력' }).fill('메모')
  await page.keyboard.press('Enter')
  await button('올리기').click()
  const answer = page.getByText('메모를 썼어요.').filter({ visible: true })
  await answer.first().waitFor()
  const picture = page.getByRole('img', { name: '사진' })
  await expect.poll(() => picture.evaluate((one: HTMLImageElement) => one.naturalWidth)).toBe(1200)
  expect(readFileSync(there.memo, 'utf8')).toBe('멀리서')

  await button('PC 고르기: 작업실').click()
  await page
    .getByRole('menu', { name: '내 PC' })
    .getByLabel(/이 PC · /)
    .click()
  await expect.poll(() => answer.count()).toBe(0)
})

test('data copied from another PC get their own key, and the chat asks who runs the automations', async () => {
  const folder = realpathSync(tempFolder())
  const dataDir = path.join(folder, 'data')
  const otherPc = openEngine(dataDir, { machineId: 'other' })
  await otherPc.call('automations.save', { title: '백업', schedule: '0 9 * * *', prompt: '정리해 줘' })
  await otherPc.stop()
  const keyFile = path.join(dataDir, 'relay-host-key.json')
  await loadOrCreateHostKeys(keyFile)
  const copiedKey = readFileSync(keyFile, 'utf8')

  const { env } = await testCloud()
  const { page, button } = await openWithAgent(folder, {}, { env, programs: followingBrowser(folder) })
  await page.getByRole('heading', { name: '이 PC에서 자동화와 PM을 이어서 돌릴까요?' }).waitFor()
  await expect.poll(() => readFileSync(keyFile, 'utf8')).not.toBe(copiedKey)
  await button('여기서는 끄기').click()
  const checks = () => page.evaluate("pelmoria.call('checks.list', {})")
  await expect.poll(checks).toMatchObject({ checks: [{ title: '백업', enabled: false }] })
})
