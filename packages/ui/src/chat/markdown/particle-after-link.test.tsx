/*
 * Draws bare addresses through the parser and `MARKDOWN_SYNTAX` and checks where each link ends.
 * `draw` reduces a link to its address in brackets, so an expected string shows both the target
 * and the text left outside.
 */
import type { Paragraph, Root } from 'mdast'
import { renderToStaticMarkup } from 'react-dom/server'
import Markdown from 'react-markdown'
import { expect, test } from 'vitest'
import { markdown } from '../../docs/save/blocks'
import { MARKDOWN_SYNTAX } from './syntax'

/** Renders Markdown, with each link as its address in brackets. */
const draw = (text: string) =>
  renderToStaticMarkup(<Markdown remarkPlugins={MARKDOWN_SYNTAX}>{text}</Markdown>)
    .replace(/<a href="(.*?)">.*?<\/a>/g, (_, address) => `[${decodeURI(address)}]`)
    .replace(/<\/?p>/g, '')

test.each([
  ['http://localhost:3000에서 보세요', '[http://localhost:3000]에서 보세요'],
  ['주소는 www.example.com입니다.', '주소는 [http://www.example.com]입니다.'],
  ['이제 **https://example.com**을 여세요', '이제 <strong>[https://example.com]</strong>을 여세요'],
  ['문서(https://example.com/a)를', '문서([https://example.com/a])를'],
  ['https://example.com/a_(b)를', '[https://example.com/a_(b)]를'],
  [
    '**주소 `dev`: http://localhost:3000**에서',
    '<strong>주소 <code>dev</code>: [http://localhost:3000]</strong>에서',
  ],
  ['http://localhost:3000(개발용)부터', '[http://localhost:3000](개발용)부터'],
  ['“https://example.com/a”를', '“[https://example.com/a]”를'],
  ['https://my한글.com/C언어', '[https://my한글.com/C언어]'],
  ['https://example.com/wiki/고양이', '[https://example.com/wiki/고양이]'],
  ['[글](https://example.com/a가)', '[https://example.com/a가]'],
])('%s', (text, drawn) => {
  expect(draw(text)).toBe(drawn)
})

test('bold around an address tells the editor where its mark stands', () => {
  const source = '글 **https://example.com**을'
  const [paragraph] = (markdown.runSync(markdown.parse(source), source) as Root).children
  const bold = (paragraph as Paragraph).children.find(({ type }) => type === 'strong')
  // The link starts at 4 and its address has 19 characters, so the offset is 23, the first closing
  // star.
  expect(source[bold?.position?.start.offset ?? 0]).toBe('*')
})
