// Pictures, files and videos on their way into a message, with an engine played by the test.
import type { MessageMeta } from '@pelmoria/contract'
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { findBrowser } from '../../../scripts/find-browser.mjs'
import { openApplication } from '../../../scripts/testing/application-page'
import { sessionView } from '../../../scripts/testing/session-view'

let browser: Browser
let page: Page
let sent: Record<string, unknown>[]
/** What stands in the way of sending. */
let refusal: string | null

beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findBrowser(), chromiumSandbox: false })
})
afterAll(() => browser?.close())
afterEach(() => page?.close())

const PROJECT = { id: 'shop', name: '가게', dir: '/work/가게', starred: true, urgent: true }
const PIXEL =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

const open = async (meta?: MessageMeta) => {
  sent = []
  refusal = null
  const messages = meta ? [{ id: 'm1', role: 'user', text: '', ts: 1, meta }] : []
  const history = { messages, approvals: [], todos: [], createdFiles: ['/work/가게/새 메뉴.md'], held: 0 }
  const answers: Record<string, (params: never) => unknown> = {
    'project.list': () => ({ projects: [PROJECT] }),
    'session.list': () => ({ sessions: [sessionView()] }),
    'upload.begin': ({ name }: { name: string }) => ({ id: `upload of ${name}` }),
    'upload.chunk': ({ offset, data }: { offset: number; data: string }) => ({
      received: offset + Buffer.from(data, 'base64').length,
    }),
    'attachment.read': () => ({ mediaType: 'image/png', data: PIXEL }),
    'attachment.file': () => ({ name: '메뉴.txt', mediaType: '', data: btoa('soup') }),
    'zun.send': (message) => {
      if (refusal) throw new Error(refusal)
      sent.push(message)
      return { messageId: 'm', files: 0 }
    },
  }
  page = await openApplication(browser, {
    engine: (method, params) => answers[method]?.(params as never) ?? { ...history, phase: 'idle' },
  })
  page.setDefaultTimeout(10_000)
  // Files of the page itself lie nowhere; the test gives them a place by their name.
  await page.evaluate(
    `pelmoriaShell.pathForFile = async ({ name }) => (name.startsWith('메뉴') ? '/work/가게/' + name : null)`,
  )
}

const box = () => page.getByRole('textbox', { name: '메시지 입력' })
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const pictures = () => page.getByRole('list', { name: '붙인 이미지' }).getByRole('img')
const files = () => page.getByRole('list', { name: '첨부한 파일' }).getByRole('listitem')

/** Makes files in the page with the given script and hands them to the message box. */
const give = (how: 'paste' | 'drop', script: string) =>
  page.evaluate(`(async () => {
    const data = new DataTransfer()
    for (const file of [${script}]) data.items.add(file)
    const options = { bubbles: true, cancelable: true }
    document.getElementById('composer').dispatchEvent(
      '${how}' === 'paste'
        ? new ClipboardEvent('paste', { ...options, clipboardData: data })
        : new DragEvent('drop', { ...options, dataTransfer: data }),
    )
  })()`)

const PICTURE = `await (async () => {
  const canvas = new OffscreenCanvas(2500, 1000)
  canvas.getContext('2d').fillRect(0, 0, 900, 900)
  return new File([await canvas.convertToBlob()], 'big.png', { type: 'image/png' })
})()`

const VIDEO = `await (async () => {
  const canvas = document.createElement('canvas')
  const stream = canvas.captureStream()
  const recorder = new MediaRecorder(stream)
  const chunks = []
  recorder.ondataavailable = ({ data }) => chunks.push(data)
  recorder.start()
  for (let i = 0; i < 10; i++) {
    canvas.getContext('2d').fillRect(i * 20, 0, 10, 100)
    await new Promise((drawn) => setTimeout(drawn, 50))
  }
  await new Promise((ended) => {
    recorder.onstop = ended
    recorder.stop()
  })
  return new File(chunks, '춤.webm', { type: 'video/webm' })
})()`

/** Width and height as a PNG tells them. */
const sizeOf = (png: string) => {
  const bytes = Buffer.from(png, 'base64')
  return [bytes.readUInt32BE(16), bytes.readUInt32BE(20)]
}

test('pictures are made smaller, small files go inside the message and large ones ahead of it', async () => {
  await open()
  await give('paste', PICTURE)
  await give('drop', `new File(['soup'], '메뉴.txt'), new File([new Uint8Array(4e6)], '장부.db')`)
  const there = ['장부.db3.8 MB', '메뉴.txt4 B']
  await expect.poll(() => files().allTextContents(), { timeout: 20_000 }).toEqual(there)
  await box().press('Enter')
  await expect.poll(() => sent).toHaveLength(1)
  const [{ images, ...message } = { images: [] }] = sent as [{ images: { data: string }[] }]
  expect(images.map(({ data }) => sizeOf(data))).toEqual([[2000, 800]])
  expect(message).toEqual({
    text: '',
    files: [{ name: '메뉴.txt', mediaType: 'application/octet-stream', data: btoa('soup') }],
    uploads: ['upload of 장부.db'],
  })
  expect(await pictures().count()).toBe(0)
})

test('what could not be sent comes back with its words, and waits while the person is elsewhere', async () => {
  await open()
  refusal = '엔진이 바빠요'
  await box().fill('이거 봐')
  await give('paste', PICTURE)
  await pictures().waitFor()
  await box().press('Enter')
  await page.getByRole('alert').filter({ hasText: refusal }).waitFor()
  await button('가게').click()
  await button(/^메뉴/).click()
  await box().waitFor()
  expect(await pictures().count()).toBe(0)
  await button(/타모/).click()
  expect([await box().inputValue(), await pictures().count()]).toEqual(['이거 봐', 1])
  await button('이미지 1 빼기').click()
  await pictures().waitFor({ state: 'detached' })
})

test('a video goes as pictures that are explained, and as a whole for its sound', async () => {
  await open()
  await give('paste', VIDEO)
  await page.getByRole('img', { name: '영상 0:00 장면' }).waitFor()
  await box().fill('어때?')
  await box().press('Enter')
  await expect.poll(() => sent).toHaveLength(1)
  expect(sent[0]).toMatchObject({
    text: expect.stringMatching(/^어때\?\n\n\[영상\] 춤\.webm \(0:0[01]\) — 첨부 이미지 1번은 .* 원본 영상/),
    images: [{ mediaType: 'image/jpeg' }],
    uploads: ['upload of 춤.webm'],
  })
})

test('files of the project are named in the words instead', async () => {
  await open()
  await button('가게').click()
  await button(/^메뉴/).click()
  await box().fill('이것 고쳐 줘')
  await page.evaluate(`document.getElementById('composer').setSelectionRange(2, 2)`)
  await give('drop', `new File([''], '메뉴 1.md'), new File([''], 'other.md')`)
  await expect.poll(() => box().inputValue()).toBe('이것 @"메뉴 1.md" 고쳐 줘')
  await expect.poll(() => files().allTextContents()).toEqual(['other.md0 B'])
})

test('the pictures and files of a message show in the conversation', async () => {
  await open({
    images: [{ id: 'i1', mediaType: 'image/png' }],
    files: [{ id: 'f1', name: '메뉴.txt', mediaType: 'text/plain', size: 4 }],
  })
  await button('보낸 이미지 1 크게 보기').click()
  const viewer = page.getByRole('dialog', { name: '보낸 이미지 1 크게 보기' })
  await viewer.getByRole('img').click()
  await viewer.waitFor({ state: 'detached' })
  const download = page.waitForEvent('download')
  await button('메뉴.txt 내려받기').click()
  expect((await download).suggestedFilename()).toBe('메뉴.txt')
})
