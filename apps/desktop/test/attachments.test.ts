// Pictures, files and videos that are attached to a message, with an engine played by the test.
import path from 'node:path'
import type { MessageMeta, MethodParams } from '@pelmoria/contract'
import type { JSHandle } from 'playwright-core'
import { expect, test } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { conversation, message, projectView, sessionView } from './support/records'

const app = new ApplicationPage()
const { button, called, messageBox: box } = app

const PIXEL =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

/**
 * These are the paths that the shell gives for dropped files, by name. Any other name gives null,
 * so such a file has no known place and has to be attached.
 */
const PLACES: Record<string, string> = { '메뉴 1.md': '/work/가게/메뉴 1.md', support: '/내 문서/support' }

/**
 * Without `meta` the conversation is empty; with it, there is one message of the person.
 * `upload.chunk` answers with the offset plus the decoded length of the chunk, which is how many
 * bytes have arrived so far.
 */
const open = (meta?: MessageMeta) =>
  app.open(
    {
      'project.list': () => ({ projects: [projectView({ dir: '/work/가게' })] }),
      'zun.history': () => conversation({ messages: meta ? [message({ role: 'user', meta })] : [] }),
      'zun.send': () => ({ messageId: 'm', files: 0 }),
      'upload.begin': ({ name }) => ({ id: `upload of ${name}` }),
      'upload.chunk': ({ offset, data }) => ({ received: offset + Buffer.from(data, 'base64').length }),
      'attachment.read': () => ({ mediaType: 'image/png', data: PIXEL }),
      'attachment.file': () => ({ name: '메뉴.txt', mediaType: '', data: btoa('soup') }),
    },
    { shell: { pathForFile: (name) => PLACES[name] ?? null } },
  )

const pictures = () => app.page.getByRole('list', { name: '붙인 이미지' }).getByRole('img')
const files = () => app.page.getByRole('list', { name: '첨부한 파일' }).getByRole('listitem')

/** Pastes files into the message box, or drops them there. */
const attach = async (how: 'paste' | 'drop', ...given: (() => File | Promise<File>)[]) => {
  // A `File` cannot be passed from Node into the page, so each function runs in the page and
  // leaves a handle there. It is sent as source text and must not use variables of this module.
  // `Promise.all` keeps the order in which the files were given.
  const made: JSHandle<File>[] = await Promise.all(given.map((make) => app.page.evaluateHandle(make)))
  await box().evaluate(
    (composer, { how, made }) => {
      // The event is built by hand around a filled `DataTransfer`. It has to bubble to reach
      // handlers further up, and be cancelable so that they can stop the browser's own paste or
      // drop.
      const data = new DataTransfer()
      for (const file of made) data.items.add(file)
      const options = { bubbles: true, cancelable: true }
      composer.dispatchEvent(
        how === 'paste'
          ? new ClipboardEvent('paste', { ...options, clipboardData: data })
          : new DragEvent('drop', { ...options, dataTransfer: data }),
      )
    },
    { how, made },
  )
}

const createLargePng = async () => {
  // The longer side is over 2000 pixels. The first test expects this picture as 2000 by 800, which
  // is both sides times 0.8.
  const canvas = new OffscreenCanvas(2500, 1000)
  canvas.getContext('2d')?.fillRect(0, 0, 900, 900)
  return new File([await canvas.convertToBlob()], 'big.png', { type: 'image/png' })
}

const createLargeJpeg = async () => {
  const canvas = new OffscreenCanvas(3000, 4000)
  canvas.getContext('2d')?.fillRect(0, 0, 900, 900)
  return new File([await canvas.convertToBlob({ type: 'image/jpeg' })], 'IMG_1.JPG', { type: 'image/jpeg' })
}

/**
 * Half a second of streamed video, so the file does not contain its length. A video recorded here would get longer on a
 * busy machine.
 */
const createVideo = () => {
  const bytes = atob(
    'GkXfo59ChoEBQveBAULygQRC84EIQoKEd2VibUKHgQJChYECGFOAZwH/////////FUmpZpUq17GDD0JATYCETGF2ZldBhExhdmYWVK5rwa4BAAAAAAAAONeBAXPFiAAAAAAAAAABnIEAIrWcg3VuZIiBAIaFVl9WUDiDgQEj44OEDuaygOCJsIECuoECmoECH0O2db7ngQCjooEAAIAQAgCdASoCAAIAC8cIhYWIhYSIP4IADA1gAP7mtQCjlYEA+gCxAQAvEfwAGAAYWC/0ACQAAA==',
  )
  // `atob` gives a string with one character per byte, so the codes of the characters are the
  // bytes of the file.
  return new File([Uint8Array.from(bytes, (one) => one.charCodeAt(0))], '춤.webm', { type: 'video/webm' })
}

/** Reads width and height from a PNG's header. */
const pngSize = (png: string) => {
  // A PNG starts with a signature of 8 bytes, then 4 bytes of length and 4 of type for the first
  // chunk. Width and height follow at 16 and 20, as big-endian numbers of 4 bytes.
  const bytes = Buffer.from(png, 'base64')
  return [bytes.readUInt32BE(16), bytes.readUInt32BE(20)]
}

test('pictures are made smaller, small files go inside the message and large ones ahead of it', async () => {
  const page = await open()
  await attach('paste', createLargePng)
  await pictures().waitFor()
  await attach(
    'drop',
    createLargeJpeg,
    () => new File(['soup'], '메뉴.txt'),
    () => new File([new Uint8Array(4e6)], '장부.db'),
  )
  // The text of an item is its name and size without a gap. 4,000,000 bytes divided by 1024 twice
  // is 3.81, shown as 3.8 MB. The large file is listed first, although it was dropped last.
  const there = ['장부.db3.8 MB', '메뉴.txt4 B']
  await expect.poll(() => files().allTextContents()).toEqual(there)
  // The wait starts before the click, or the event could pass unnoticed.
  const picker = page.waitForEvent('filechooser')
  await button('파일 첨부').click()
  await picker
  await page.keyboard.press('Enter') // The message box has the focus once the picker closes.
  await expect.poll(() => called('zun.send')).toHaveLength(1)
  // The pictures are taken out because their data depends on the browser's encoder. What is left
  // is compared exactly, so an extra field would fail the test.
  const { images, ...message } = called('zun.send')[0] as MethodParams<'zun.send'>
  expect(images?.map(({ mediaType }) => mediaType)).toEqual(['image/png', 'image/jpeg'])
  expect(pngSize(images?.[0]?.data ?? '')).toEqual([2000, 800])
  // A message with attachments may go without words. The small file travels as base64 and gets a
  // general media type, since the browser gave it none. The large one is only named by the id from
  // `upload.begin`.
  expect(message).toEqual({
    text: '',
    files: [{ name: '메뉴.txt', mediaType: 'application/octet-stream', data: btoa('soup') }],
    uploads: ['upload of 장부.db'],
  })
  expect(await pictures().count()).toBe(0)
})

test('what could not be sent comes back with its words, and waits while the person is elsewhere', async () => {
  const page = await open()
  // The answer is replaced once the page is open, so that just the sending fails.
  app.answers['zun.send'] = () => {
    throw new Error('엔진이 바빠요')
  }
  await box().fill('이거 봐')
  await attach('paste', createLargePng)
  await pictures().waitFor()
  await box().press('Enter')
  await page.getByRole('alert').filter({ hasText: '엔진이 바빠요' }).waitFor()
  // The person moves to a conversation of the project. The unsent picture must not show up there,
  // although both conversations use the same kind of message box.
  await button('가게').click()
  await button(/^메뉴/).click()
  await box().waitFor()
  expect(await pictures().count()).toBe(0)
  await button(/타모/).click()
  expect([await box().inputValue(), await pictures().count()]).toEqual(['이거 봐', 1])
  await button('이미지 1 빼기').click()
  await pictures().waitFor({ state: 'detached' })
  // Nothing is clicked before typing, so this also proves that the focus went to the message box
  // when the removed picture took its button along.
  await page.keyboard.type('!')
  expect(await box().inputValue()).toBe('이거 봐!')
})

test.each([
  ['sent', 'Enter'],
  ['given up', 'Backspace'],
])('after restarts the message box tells which files the words lack, until they are %s', async (_, key) => {
  const page = await open()
  await box().fill('이걸로 주문해 줘')
  await attach('paste', createLargePng, () => new File(['1'], '주문서.pdf'))
  await pictures().waitFor()
  await files().waitFor()
  const missing = page.getByText('다시 붙여 주세요: 주문서.pdf, 사진 1장')
  // The second restart matters: the note has to be kept again after it was restored, not used up
  // by the first start.
  for (let starts = 0; starts < 2; starts++) {
    await page.reload()
    await missing.waitFor()
  }
  expect(await box().inputValue()).toBe('이걸로 주문해 줘')
  // With all the words selected, one Backspace empties the box, which counts as giving up the
  // message. Enter sends the words without the files.
  if (key !== 'Enter') await box().press('Control+a')
  await box().press(key)
  await missing.waitFor({ state: 'detached' })
  // One more restart shows that the note is gone from storage too, not just from the screen. The
  // box is awaited first, because `count` does not wait and would be 0 on a page that is still
  // loading.
  await page.reload()
  await box().waitFor()
  expect(await missing.count()).toBe(0)
})

test('Gemini gets the first picture of a GIF, which it would refuse', async () => {
  const provider = { id: 'gemini' as const, locked: false, lacks: [], model: null }
  await app.openConversation({
    'session.list': () => ({ sessions: [sessionView({ provider })] }),
    'session.send': () => ({ messageId: 'm', files: 0 }),
  })
  await attach('paste', () => {
    const bytes = atob('R0lGODlhAQABAIAAAP8AAP///yH5BAAAAAAALAAAAAABAAEAAAICRAEAOw==')
    return new File([Uint8Array.from(bytes, (one) => one.charCodeAt(0))], 'a.gif', { type: 'image/gif' })
  })
  await pictures().waitFor()
  await box().press('Enter')
  // The picture was pasted as `image/gif` and leaves as `image/png`, for a session whose provider
  // is `gemini`.
  await expect.poll(() => called('session.send')).toMatchObject([{ images: [{ mediaType: 'image/png' }] }])
})

test('a video goes as pictures that are explained, and as a whole for its sound', async () => {
  const page = await open()
  await attach('paste', createVideo)
  await page.getByRole('img', { name: '영상 0:00 장면' }).waitFor()
  // The video stays in the list of files beside its picture. It is uploaded despite its 211 bytes,
  // while a text file of 4 bytes goes inside the message.
  await expect.poll(() => files().allTextContents()).toEqual(['춤.webm211 B'])
  await box().fill('어때?')
  await box().press('Enter')
  await expect.poll(() => called('zun.send')).toHaveLength(1)
  // The explanation follows the person's words after an empty line and says which attached picture
  // belongs to the video. Half a second may be rounded either way, so both 0:00 and 0:01 are
  // accepted.
  expect(called('zun.send')[0]).toMatchObject({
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
  // The caret stands after the first word, before the space. The name has to go in there, with a
  // space of its own in front and without doubling the one behind.
  await box().evaluate((composer: HTMLTextAreaElement) => composer.setSelectionRange(2, 2))
  await attach(
    'drop',
    () => new File([''], '메뉴 1.md'),
    () => new File([''], 'other.md'),
  )
  // The path is relative to the project's folder, `/work/가게`, and quoted because it contains a
  // space. `other.md` has no known place, so it is attached even though it is empty.
  await expect.poll(() => box().inputValue()).toBe('이것 @"메뉴 1.md" 고쳐 줘')
  await expect.poll(() => files().allTextContents()).toEqual(['other.md0 B'])
})

test('a folder is named in the words, since it cannot be attached', async () => {
  const page = await open()
  // A `File` made in the page cannot be a folder, so the path of a real one goes through the
  // browser's debugging protocol, as a drag from outside. Its name, `support`, is what `PLACES`
  // turns into the path that the words show.
  const files = [path.join(import.meta.dirname, 'support')]
  const { x = 0, y = 0 } = (await box().boundingBox()) ?? {}
  const mouse = await page.context().newCDPSession(page)
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    const data = { items: [], files, dragOperationsMask: 1 }
    await mouse.send('Input.dispatchDragEvent', { type, x: x + 9, y: y + 9, data })
  }
  await expect.poll(() => box().inputValue()).toBe('@"/내 문서/support" ')
})

test('the pictures and files of a message show in the conversation', async () => {
  const page = await open({
    images: [{ id: 'i1', mediaType: 'image/png' }],
    files: [{ id: 'f1', name: '메뉴.txt', mediaType: 'text/plain', size: 4 }],
  })
  await button('보낸 이미지 1 크게 보기').click()
  const viewer = page.getByRole('dialog', { name: '보낸 이미지 1 크게 보기' })
  await viewer.getByRole('img').click()
  await viewer.waitFor({ state: 'detached' })
  // The spaces are typed on purpose. If the focus had gone back to the picture's button when the
  // viewer closed, a space would press it and open the viewer again.
  await page.keyboard.type('a b ')
  expect([await box().inputValue(), await viewer.count()]).toEqual(['a b ', 0])
  const download = page.waitForEvent('download')
  await button('메뉴.txt 내려받기').click()
  expect((await download).suggestedFilename()).toBe('메뉴.txt')
})

test('what was uploaded for a conversation is dropped when that is deleted, wherever the person is', async () => {
  await app.openConversation({
    'upload.begin': () => ({ id: 'large' }),
    'upload.chunk': ({ offset, data }) => ({ received: offset + Buffer.from(data, 'base64').length }),
  })
  // The file is large enough to be uploaded ahead of the message, so the engine holds data for a
  // message that was never sent.
  await attach('paste', () => new File([new Uint8Array(4_000_000)], 'large.bin'))
  // The button becomes enabled when the upload is complete. Leaving earlier would test an
  // interrupted upload instead.
  await expect.poll(() => button('보내기').isEnabled(), { timeout: 60_000 }).toBe(true)
  await button(/^타모/).click()
  // The person is in another conversation by now, so the abort cannot depend on the message box of
  // the deleted one being on the screen.
  await app.tell({ type: 'session.removed', key: sessionView().key })
  await expect.poll(() => called('upload.abort')).toEqual([{ id: 'large' }])
})
