// Two started applications on one account, with the cloud, the relay and the model as stand-ins.
import { randomBytes } from 'node:crypto'
import { mkdtemp, readdir, readFile, realpath, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { claudeProgram } from '@pelmoria/stand-ins/claude-program'
import { type StandInCloud, startCloud } from '@pelmoria/stand-ins/cloud'
import { type ModelServer, startModelServer } from '@pelmoria/stand-ins/model'
import { writeSampleDeck } from '@pelmoria/stand-ins/slides'
import type { Locator, Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import { drivenDesign } from './support/design-frame'
import { followingBrowser } from './support/following-browser'
import { foreignFrame } from './support/foreign-frame'
import { APPLICATION_NEEDS, StartedApplication } from './support/started-application'
import { SCREEN_NEEDS, VirtualScreen } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS)

const PATIENCE_MS = 60_000

const PICTURE =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg=='

const newFolder = async () => {
  const folder = await realpath(await mkdtemp(path.join(tmpdir(), 'pelmoria-pcs-')))
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }))
  return folder
}

const press = (place: Page | Locator, name: string | RegExp) =>
  place.getByRole('button', { name, exact: true }).click()

/** A PC with a screen of its own, which shows the settings. */
const startPc = async (cloud: StandInCloud, model: ModelServer) => {
  const folder = await newFolder()
  const screen = await VirtualScreen.open()
  const application = new StartedApplication(folder, {
    ...process.env,
    ...model.claudeEnv(folder),
    ...cloud.env,
    DISPLAY: screen.display,
    WAYLAND_DISPLAY: undefined,
    DBUS_SESSION_BUS_ADDRESS: undefined,
    PATH: [followingBrowser(folder), path.dirname(claudeProgram()), process.env.PATH].join(path.delimiter),
  })
  onTestFinished(async () => {
    application.killAll()
    await application.ended
    screen.close()
  })
  const page = await application.page()
  page.setDefaultTimeout(PATIENCE_MS)
  await press(page, /사용 중/)
  return { folder, page }
}

const signIn = async (page: Page, name: string) => {
  await press(page, 'pelmoria에 로그인')
  await page.getByRole('heading', { name: '메인 컴퓨터' }).waitFor()
  await page.getByRole('textbox', { name: '이 PC 이름' }).fill(name)
  await press(page.getByRole('region', { name: 'pelmoria 계정' }), '저장')
  await page.getByText('저장했어요').waitFor()
}

const pickPc = async (page: Page, name: string) => {
  await press(page, /^PC 고르기/)
  await page.getByRole('menuitemradio', { name }).click()
}

/** Sends a message. Enter is pressed until it works, since it does nothing before every file is uploaded. */
const say = async (page: Page, text: string) => {
  const box = page.getByRole('textbox', { name: '메시지 입력' })
  await box.fill(text)
  const textAfterEnter = () => box.press('Enter').then(() => box.inputValue())
  await expect.poll(textAfterEnter, { interval: 200 }).toBe('')
}

/**
 * Replaces a slide's picture on the other PC with one so large that it is sent in two chunks, and waits until the slide
 * shows it.
 */
const replaceSlidePicture = async (page: Page, office: { page: Page; folder: string }) => {
  await office.page.evaluate(`pelmoria.call('apps.install', { id: 'slides' })`)
  await page.getByRole('tab', { name: '슬라이드' }).click()
  await page.getByText('AI에게 발표자료를 부탁하거나').waitFor()
  const deck = writeSampleDeck(path.join(office.folder, 'pelmoria'), { slides: 2 })
  for (const name of ['넓게', `${deck.title} 열기`, '편집']) await press(page, name)
  const stage = drivenDesign(foreignFrame(page.locator('[data-stage-page="live"]')))
  await stage.inMode('edit')
  await stage.click('img')
  const panel = page.getByRole('complementary', { name: '속성' })
  await press(panel, '그림')
  // Created in the page, since `setInputFiles` needs most of a minute for such a large file.
  await panel.locator('input[type="file"]').evaluate((input: HTMLInputElement, picture) => {
    const bytes = new Uint8Array(8_000_000)
    bytes.set(Uint8Array.from(atob(picture), (letter) => letter.charCodeAt(0)))
    const chosen = new DataTransfer()
    chosen.items.add(new File([bytes], 'big.png', { type: 'image/png' }))
    input.files = chosen.files
    input.dispatchEvent(new Event('change', { bubbles: true }))
  }, PICTURE)
  await expect.poll(() => readFile(path.join(deck.dir, '01.html'), 'utf8')).toContain('assets/big.png')
  const shownPictureBytes = () =>
    stage.find('html').evaluate(
      (root) => {
        const src = root.querySelector<HTMLImageElement>('img[src^="data:image/png"]')?.src ?? ''
        return atob(src.slice(src.indexOf(',') + 1)).length
      },
      undefined,
      { timeout: 20_000 }, // The frame may be replaced meanwhile.
    )
  await expect.poll(shownPictureBytes).toBe(8_000_000)

  await writeFile(path.join(deck.dir, '01.html'), '<h1>사무실에서 고친 장</h1>')
  await stage.find('h1').getByText('사무실에서 고친 장').waitFor()
}

test('a PC pairs with another by six digits, works on its screen and comes back', {
  timeout: 360_000,
}, async () => {
  const memo = path.join(await newFolder(), 'memo.txt')
  const cloud = await startCloud()
  const model = await startModelServer({
    메모: [{ tool: 'Write', input: { file_path: memo, content: '멀리서 쓴 글' } }, '메모를 썼어요.'],
    자료: ['잘 받았어요.'],
  })
  onTestFinished(async () => void (await Promise.all([cloud.close(), model.close()])))
  const [{ page }, office] = await Promise.all([startPc(cloud, model), startPc(cloud, model)])

  await office.page.evaluate(`pelmoria.call('approval.setMode', { mode: 'ask' })`)
  await signIn(office.page, '사무실')
  await office.page.getByRole('switch', { name: '다른 기기에서 쓰기' }).click()
  await office.page.getByRole('switch', { name: '다른 기기에서 쓰기', checked: true }).waitFor()
  await signIn(page, '노트북')
  await press(page, '대화로 돌아가기')

  await pickPc(page, '사무실')
  const digits = await page.getByText(/^\d{3} \d{3}$/).innerText()
  await office.page
    .getByRole('dialog', { name: /^노트북/ })
    .getByText(digits)
    .waitFor()
  await press(office.page, '허락')
  await page.getByText('암호화 연결됨 · 사무실').waitFor()
  await office.page.getByText('지금 연결됨').waitFor()

  await say(page, '메모')
  await press(page.getByRole('region', { name: /^승인 요청/ }), '올리기')
  await page.getByText('메모를 썼어요.').waitFor()
  expect(await readFile(memo, 'utf8')).toBe('멀리서 쓴 글')

  const big = randomBytes(5_000_000)
  const picked = await newFolder()
  await writeFile(path.join(picked, 'dot.png'), Buffer.from(PICTURE, 'base64'))
  await writeFile(path.join(picked, 'big.bin'), big)
  await page
    .getByRole('main')
    .locator('input[type="file"][multiple]')
    .setInputFiles(['dot.png', 'big.bin'].map((name) => path.join(picked, name)))
  await page.getByRole('list', { name: '붙인 이미지' }).waitFor()
  await page.getByRole('list', { name: '첨부한 파일' }).waitFor()
  await say(page, '자료')
  await page.getByText('잘 받았어요.').waitFor()
  await page.locator('img[alt="보낸 이미지 1"]').waitFor()
  expect(JSON.stringify(model.requests.at(-1)?.messages)).toContain('"type":"image"')
  const data = path.join(office.folder, 'data')
  const arrived = (await readdir(data, { recursive: true })).find((file) => file.endsWith('big.bin'))
  expect(big.equals(await readFile(path.join(data, String(arrived))))).toBe(true)

  await replaceSlidePicture(page, office)

  await pickPc(page, '노트북')
  await page.getByRole('main').getByText('이 PC에서 일해요').waitFor()
  expect(await page.getByRole('main').innerText()).not.toContain('메모')
})
