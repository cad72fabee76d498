import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { ChatMarkdown } from '../markdown/chat-markdown'
import { ChatMediaContext } from './chat-media-loader'

const draw = (text: string) =>
  renderToStaticMarkup(
    <ChatMediaContext value={() => Promise.reject(new Error())}>
      <ChatMarkdown text={text} />
    </ChatMediaContext>,
  )

test.each([
  ['/tmp/a.png', '/tmp/a.png'],
  ['shots/빵%20집.JPEG "봄"', 'shots/빵%20집.JPEG'],
  ["<C:/내 사진/a (1).webp> '봄'", 'C:/내 사진/a (1).webp'],
  [String.raw`C:\Users\me\.shots\a.gif (봄)`, String.raw`C:\Users\me\.shots\a.gif`],
  ['a.mp4 ', 'a.mp4'],
])('the picture of %s is that file on the PC', (target, path) => {
  expect(draw(`> 새 사진\n\n- **여기**: ![](${target})`)).toContain(`data-tooltip="${path}"`)
})

test.each([
  '/tmp/notes.txt',
  'file:///tmp/a.png',
  '//server/a.png',
  String.raw`\\\server\a.png`,
  '<a\\>b.png>',
])('nothing is read for %s', (target) => {
  expect(draw(`![사진](${target})`)).toBe(draw('사진'))
})

test('a generated picture, which only documents can show, stays its words', () => {
  expect(draw('![봄](../image/results/a.png)')).toContain('<span class="text-muted-foreground">봄</span>')
})
