// Pictures and videos on the PC that an answer mentions, on a scripted engine.
import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { expect } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { PICTURE, withMedia } from './support/chat-media-page'

const test = testWith('ffmpeg')
const app = new ApplicationPage()

const createClip = (): Buffer => {
  const file = path.join(tempFolder(), 'clip.webm')
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'testsrc2=size=320x180:duration=4', file])
  return readFileSync(file)
}

test('a picture shows at once and a video when asked for, which plays from anywhere; one read saves it too', async () => {
  const film = 'C:/새 영상/소개 (1).webm'
  const answer = `![빵집](shots/a.png)\n\n![소개](<${film}>)`
  const page = await app.openConversation(
    withMedia(answer, { 'shots/a.png': ['image/png', PICTURE], [film]: ['video/webm', createClip()] }),
  )
  const readsOf = (file: string) =>
    app.called('media.readChunk').filter((params) => 'path' in params && params.path === file)
  const picture = page.getByRole('img', { name: '빵집' })
  await expect.poll(() => picture.evaluate((one: HTMLImageElement) => one.naturalWidth)).toBe(960)
  expect(readsOf(film)).toEqual([])

  await app.button('동영상 보기 · 소개').click()
  const video = page.locator('video')
  const seek = (one: HTMLVideoElement) =>
    new Promise<number>((resolve) => {
      one.onseeked = () => resolve(one.currentTime)
      one.currentTime = 3
    })
  await expect.poll(() => video.evaluate(({ paused }: HTMLVideoElement) => paused)).toBe(false)
  expect(await video.evaluate(seek)).toBeCloseTo(3, 0)

  const reads = readsOf(film).length
  expect(reads).toBeGreaterThan(1)
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    app.button('소개 (1).webm 내려받기').click(),
  ])
  expect(download.suggestedFilename()).toBe('소개 (1).webm')
  expect(readsOf(film)).toHaveLength(reads)
})

test('a file that cannot be read says why, and is read again on request', async () => {
  const answers = withMedia('![빵집](a.png)', { 'a.png': ['image/png', PICTURE] })
  const page = await app.openConversation({
    ...answers,
    'media.readChunk': () => Promise.reject(new Error('unknown method: media.readChunk')),
  })
  await page.getByText('빵집 · 열지 못했어요 · PC의 pelmoria를 업데이트하면 볼 수 있어요').waitFor()
  app.answers['media.readChunk'] = answers['media.readChunk']
  await app.button('다시 시도').click()
  await app.button('빵집 크게 보기').waitFor()
})
