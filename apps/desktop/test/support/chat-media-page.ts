// A conversation whose answers name pictures and videos on the PC. A simulated engine returns the files.
import type { Page } from 'playwright-core'
import type { Answers, ApplicationPage } from './application-page'
import { conversation, message } from './records'
import { samplePng } from './sample-png'

export const PICTURE = Buffer.from(
  samplePng({
    width: 960,
    height: 600,
    sky: [
      [255, 214, 190],
      [250, 160, 178],
    ],
    disc: [232, 178, 110],
  }),
  'base64',
)

/** So small that even a short file is read in several pieces. */
const PIECE_BYTES = 10_000

/**
 * The keys of `files` must equal the requested path exactly, because nothing here resolves or
 * normalises a path.
 */
export const withMedia = (text: string, files: Record<string, [mediaType: string, Buffer]>): Answers => ({
  'session.history': ({ key }) =>
    conversation({
      key,
      messages: [message({ id: 'm1', role: 'user', text: '보여 줘' }), message({ text })],
    }),
  'media.readChunk': ({ path, offset = 0 }) => {
    const file = files[path]
    if (!file) throw new Error('파일을 찾지 못했어요 · 지워졌거나 옮겨졌을 수 있어요')
    const [mediaType, bytes] = file
    // `subarray` stops at the end of the file: 25,000 bytes give pieces of 10,000, 10,000 and
    // 5,000, and an offset past the end gives an empty string. Each piece is encoded alone and may
    // end in padding, so it must be decoded before the pieces are joined. `size` is that of the
    // whole file.
    const data = bytes.subarray(offset, offset + PIECE_BYTES).toString('base64')
    return { data, size: bytes.length, mediaType }
  },
})

export const CHAT_MEDIA_SCREENS: Record<string, (app: ApplicationPage) => Promise<Page>> = {
  'pictures and videos in an answer': async (app) => {
    const text =
      '새 사진이에요.\n\n![빵집](/가게/a.png)\n\n![봄에 새로 나온 딸기 크림빵을 굽는 모습부터 가게에 내놓을 때까지를 차례로 찍은 긴 소개 영상](b.mp4)\n\n![옛 사진](c.png)'
    // Only the first picture has an entry. A read of c.png throws, and the second wait below
    // depends on that.
    const page = await app.openConversation(withMedia(text, { '/가게/a.png': ['image/png', PICTURE] }))
    await app.button('빵집 크게 보기').waitFor()
    await page.getByText('옛 사진 · 파일을 찾지 못했어요').waitFor()
    return page
  },
}
