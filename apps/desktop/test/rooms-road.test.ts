// Two started applications on two accounts in one room, with the real agent program and stand-in servers.
import { existsSync, readFileSync, realpathSync, truncateSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { ROOM_FILE_BYTES } from '@pelmoria/contract'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import type { StandInCloud } from '@pelmoria/stand-ins/cloud'
import { expect } from 'vitest'
import { openWithAgent } from './support/agent-application'
import { ROOMS_CLOUD, signedIn } from './support/room-application'
import { APPLICATION_NEEDS } from './support/started-application'
import { testCloud } from './support/test-cloud'
import { SCREEN_NEEDS } from './support/virtual-screen'

/**
 * The needs of the virtual screen and of the application are spread into one list, so a test here
 * depends on both sets.
 */
const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS)

const [ANN, BEN] = ['ann@example.com', 'ben@example.com']

/**
 * Opens one application that is signed in as the given address and stands in the team chat. Its
 * memo lies in a second temporary folder, so each person has a file of their own, and its
 * existence tells on whose PC the tool ran.
 */
const start = async (cloud: StandInCloud, email: string) => {
  const folder = realpathSync(tempFolder())
  const memo = path.join(realpathSync(tempFolder()), 'memo.txt')
  const script = {
    메모: [{ tool: 'Write', input: { file_path: memo, content: '방에서' } }, '메모를 썼어요.'],
  }
  const env = signedIn(cloud, email, folder)
  const { page, button } = await openWithAgent(folder, script, { env })
  const box = page.getByPlaceholder('메시지 · @AI로 AI 부르기')
  await button('팀 채팅').click()
  return {
    page,
    button,
    box,
    memo,
    // Hidden matches are dropped before the first is taken. Otherwise the wait could settle on a
    // hidden copy of the text and time out beside a visible one.
    sees: (text: string | RegExp) => page.getByText(text).filter({ visible: true }).first().waitFor(),
    /** Submits the open form, then shows its room in full screen. */
    enter: async (field: string, text: string) => {
      await page.getByLabel(field).fill(text)
      await page.keyboard.press('Enter')
      await button('파일 붙이기').waitFor()
      await button('크게 보기').click()
      await page.getByRole('dialog').waitFor({ state: 'detached' })
    },
    // The picture input has an accept attribute and this one has none, which is how the selector
    // tells them apart.
    attach: (...files: string[]) => page.locator('input[type=file]:not([accept])').setInputFiles(files),
  }
}

/**
 * Makes a file of the wanted size without holding its content in memory: truncating an empty file
 * to a larger size extends it with zero bytes.
 */
const sparseFile = (name: string, size: number) => {
  const file = path.join(tempFolder(), name)
  writeFileSync(file, '')
  truncateSync(file, size)
  return file
}

test('two people make a room, talk, share, edit, ask the AI and part', async () => {
  const cloud = await testCloud({ ...ROOMS_CLOUD, names: { [ANN]: '앤', [BEN]: '벤' } })
  const [ann, ben] = await Promise.all([start(cloud, ANN), start(cloud, BEN)])

  await ann.button('방 만들기').click()
  await ann.enter('방 이름', '빵집')
  await ann.button('초대 링크 복사').first().click()
  await ann.sees('초대 링크를 복사했어요')
  await ben.button('초대 링크로 들어가기').click()
  await ben.enter(
    '초대 링크를 붙여 넣어요',
    await ann.page.evaluate<string>('navigator.clipboard.readText()'),
  )
  await ann.sees('2명 · 2명 접속 중')

  await ann.box.fill('오늘 구운 빵이에요')
  // Ann has filled the box but not sent it, so the notice must be awaited before her Enter further
  // down.
  await ben.sees('앤 님이 입력하고 있어요')
  const buffer = await ann.page.screenshot()
  await ann.page
    .locator('input[accept="image/*"]')
    .setInputFiles({ name: 'a.png', mimeType: 'image/png', buffer })
  await ann.button('사진 1 빼기').waitFor()
  // The first file is exactly at the limit and the second is one byte over it, which tests both
  // sides of the boundary.
  await ann.attach(sparseFile('film.mp4', ROOM_FILE_BYTES), sparseFile('longer.mp4', ROOM_FILE_BYTES + 1))
  await ann.sees('longer.mp4: 파일 하나는 100MB까지예요')
  await ann.box.press('Enter')
  await ben.sees('오늘 구운 빵이에요')
  await ben.page.locator('img[alt="사진"][src^="data:image/webp"]').waitFor()
  await ben.button('film.mp4 내려받기').waitFor()
  // Each stored object is a list of chunks, so the lists are flattened before joining. The sum
  // equals film.mp4 alone: any stored byte of the longer file would raise it.
  expect(Buffer.concat([...cloud.rooms.objects.values()].flat()).length).toBe(ROOM_FILE_BYTES)

  const room = String(cloud.rooms.call(ANN, 'room_list', {})?.[0]?.id)
  const minutes = { title: '회의', body: '처음', speakers: [], source_pc: null, kind: 'minutes' as const }
  cloud.rooms.call(ANN, 'document_share', { room, ...minutes })
  // Both editors are opened and filled before either is saved, so Ben's text rests on the version
  // that Ann is about to replace.
  for (const [person, text] of [
    [ann, '앤의 글'],
    [ben, '벤의 글'],
  ] as const) {
    await person.button(/문서를 올렸어요/).click()
    await person.button('고치기').click()
    await person.page.getByLabel('내용').fill(text)
  }
  await ann.button('저장').click()
  // The edit button returns once Ann's save is through. Without this wait Ben's save could arrive
  // first and the conflict would be hers.
  await ann.button('고치기').waitFor()
  await ben.button('저장').click()
  await ben.sees('다른 사람이 먼저 고쳤어요')
  // The refused save leaves Ben's text in the field. It is replaced by Ann's when he presses the
  // reload button.
  expect(await ben.page.getByLabel('내용').inputValue()).toBe('벤의 글')
  await ben.button('다시 불러오기').click()
  await ben.sees('앤의 글')
  for (const person of [ann, ben]) await person.button('방으로').click()

  await ben.attach(sparseFile('order.txt', 10))
  await ben.box.fill('@AI 메모')
  await ben.box.press('Enter')
  await ann.sees('벤 님의 승인을 기다려요')
  // A count does not wait, so it follows the text that proves the request has reached Ann. She
  // sees that it waits but gets no button to approve it, and the tool has not written yet.
  expect(await ann.button('올리기').count()).toBe(0)
  expect(existsSync(ben.memo)).toBe(false)
  await ben.button('고쳐서 올리기').waitFor() // Only the asker's own PC has the whole card.
  await ben.button('올리기').click()
  await ann.sees(/ · 올렸어요$/)
  await ann.sees('메모를 썼어요.')
  expect(readFileSync(ben.memo, 'utf8')).toBe('방에서')

  const askAgain = async () => {
    await ben.box.fill('@AI 메모')
    await ben.box.press('Enter')
    await ben.button('고쳐서 올리기').waitFor()
  }
  // Polls the statuses in the order in which the approvals were stored, so the approved first
  // request stays at the front of each expected list.
  const cards = () => expect.poll(() => [...cloud.rooms.approvals.values()].map(({ status }) => status))
  await askAgain()
  await ben.button('지우기').last().click()
  await ben.page.getByRole('dialog').getByRole('button', { name: '지우기' }).click()
  // Deleting while the second card waits interrupts that request and takes the card away. The
  // first one keeps its status.
  await cards().toEqual(['approved', 'interrupted'])
  await ben.button('고쳐서 올리기').waitFor({ state: 'detached' })
  await askAgain()
  await ben.button('나가기').click()
  await ben.page.getByRole('dialog').getByRole('button', { name: '나가기' }).click()
  await ben.page.locator('#composer').waitFor()
  await ann.sees('1명 · 1명 접속 중')
  // Leaving the room does the same to the third request as deleting did to the second.
  await cards().toEqual(['approved', 'interrupted', 'interrupted'])
  // Three requests were made, but the two interrupted ones left no answer, so one message of the
  // AI remains.
  expect(cloud.rooms.messages(room).filter(({ kind }) => kind === 'ai')).toHaveLength(1)
  await ben.button('팀 채팅').click()
  await ben.button('초대 링크로 들어가기').waitFor()
  // Ann leaves through a direct call to the cloud and not through her window, so her application
  // has to learn of it from the server.
  cloud.rooms.call(ANN, 'room_leave', { room })
  await ann.sees('이 방에서 나왔어요')
})
