// The setup of the image app, and pictures and videos in the chat, in the started application with the real agent
// program.
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { keychainIn } from '@pelmoria/stand-ins/keychain'
import { expect } from 'vitest'
import { openWithAgent } from './support/agent-application'
import { APPLICATION_NEEDS } from './support/started-application'
import { SCREEN_NEEDS } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS, 'ffmpeg')

/**
 * Makes a film of one second, 640 by 360, and then a picture of its first frame. The names with a
 * space and with Korean letters also test how the chat resolves the paths of files.
 */
const FILM = `ffmpeg -v error -f lavfi -i testsrc2=s=640x360:d=1 소개.mp4
ffmpeg -v error -i 소개.mp4 -frames:v 1 '첫 장면.png'`

const start = async () => {
  const home = tempFolder()
  // The key is the message that the test sends. The agent first runs the command and then answers
  // with a picture and a video in Markdown.
  const script = {
    영상: [
      { tool: 'Bash', input: { command: FILM } },
      '만들었어요.\n\n![첫 장면](<첫 장면.png>)\n\n![소개](소개.mp4 "봄")',
    ],
  }
  // The keychain lies inside the temporary home, so a key that is stored by one test stays within
  // it.
  return openWithAgent(home, script, { env: await keychainIn(path.join(home, 'keychain')) })
}

test('a key that the person gives makes its models usable, and a limit stays', async () => {
  const { application, page, button } = await start()
  await button(/사용 중/).click()
  await button('앱 화면 열기').click()
  const app = page.getByRole('listitem', { name: 'ImagePelmoria' })
  await app.getByRole('button', { name: '설치', exact: true }).click()
  // Asks the engine through the page's bridge instead of reading the screen. It gives one provider
  // for each usable model, so names can repeat, which is why a set is compared below.
  const usableProviders = () =>
    page.evaluate<string[]>(
      "pelmoria.call('image.models', {}).then(({ models }) => models.filter((one) => one.keySet).map((one) => one.provider))",
    )
  expect(await usableProviders()).toEqual([])
  const key = app.getByLabel('OpenAI (GPT Image) 키', { exact: true })
  await key.fill('sk-rye-bread')
  await key.press('Enter')
  await app.getByText('키를 저장했어요').waitFor()
  expect(new Set(await usableProviders())).toEqual(new Set(['openai']))

  const limit = app.getByLabel('하루 한도')
  await limit.fill('2.5')
  await app.getByRole('button', { name: '한도 저장' }).click()
  await app.getByText('저장했어요', { exact: true }).waitFor()
  // Leaves the settings and returns, so the limit must have outlived the field it was typed into.
  await button(/^타모/).click()
  await button('앱').click()
  await expect.poll(() => limit.inputValue()).toBe('2.5')
  // The key must appear neither in the page's markup nor in what the application has printed.
  expect((await page.content()) + application.output).not.toContain('sk-rye-bread')
})

test('the chat shows a picture and plays a video that the agent has made', async () => {
  const { page, button } = await start()
  // With every approval given in advance, the agent's command does not wait for an answer.
  await page.evaluate("pelmoria.call('approval.setMode', { mode: 'all' })")
  await page.getByRole('textbox', { name: '메시지 입력' }).fill('영상')
  await page.keyboard.press('Enter')
  const picture = page.getByRole('img', { name: '첫 장면' })
  // A picture that failed to load has a natural width of 0, so 640 proves that the real file was
  // decoded.
  await expect
    .poll(() => picture.evaluate((one: HTMLImageElement) => one.naturalWidth), { timeout: 40_000 })
    .toBe(640)
  await button('동영상 보기 · 소개').click()
  const video = page.locator('video')
  // This becomes true only when playback has reached the end, so a player that merely appears is
  // not enough.
  await expect
    .poll(() => video.evaluate(({ ended }: HTMLVideoElement) => ended), { timeout: 40_000 })
    .toBe(true)
})
