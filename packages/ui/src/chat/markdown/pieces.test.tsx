import type { ReactNode } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import Markdown from 'react-markdown'
import { expect, test } from 'vitest'
import { ChatMarkdown } from './chat-markdown'
import { notesAlone, referencesTo, takeNotes, withNoteStubs } from './notes'
import { piecesOf } from './pieces'
import { MARKDOWN_SYNTAX } from './syntax'

const draw = (text: string) =>
  renderToStaticMarkup(<ChatMarkdown text={text} />).replace(/^<div[^>]*>|<\/div>$|(?<=>)\n(?=<)/g, '')

test.each<[markdown: string, pieces: number]>([
  ['# 제목\n\n하나\n둘\n\n> 셋\n\n|a|\n|-|', 4],
  ['|a|b|\n|-|\n|c|\n|d|', 1],
  ['|a|\n|-|\n|b|\n|c|\n이어짐', 1],
  ['- 목록\n|a|\n|-|\n|b|\n|c|', 1],
  ['|a|\n|-|\n|[b]|\n|c|\n\n[b]: https://example.com', 1],
  ['하나\r\n\r\n둘', 2],
  ['1. 하나\n\n2. 둘\n\n   더\n\n끝', 2],
  ['````md\n```\n\n안\n```\n\n안\n````\n\n끝', 2],
  ['```\n    ```\n\n안\n```\n\n끝', 2],
  ['- ```sh\n  a\n\n  b\n  ```\n\n```\n\n안\n```', 2],
  ['- ```sh\n  a\n\n```\n\n안\n```', 1],
  ['[글][a]\n\n[a]: https://example.com', 1],
  ['각주[^1]\n\n[^1]: 풀이', 1],
  ['<!--\n\n**안**\n\n-->', 1],
])('%j reads the same in its %i pieces', (markdown, count) => {
  const pieces = piecesOf(markdown, 1)
  expect(pieces).toHaveLength(count)
  expect(pieces.map((piece) => draw(piece as string)).join('')).toBe(draw(markdown))
})

test('a long table is cut between its rows', () => {
  expect(piecesOf('앞\n\n## 표\n|a\\|b|\n|:-|\n|1|\n|2|\n|3|\n\n끝', 5)).toEqual([
    '앞\n\n',
    '## 표\n',
    { head: '|a\\|b|\n|:-|\n', parts: ['|1|\n', '|2|\n|3|\n'] },
    '\n끝',
  ])
})

test('a text reads the same with its notes drawn apart', () => {
  const chapters = Array.from({ length: 9 }, (_, n) => `## ${n}장\n\n글[^${(n % 4) + 1}] 끝[^없음]\n\n`).join(
    '',
  )
  const text = `${chapters}[^2]: 둘 **굵게**\n[^1]: https://example.com\n\n[^3]: 셋\n[^4]: 넷\n[^5]: 없는 말\n`
  const plugins = { remarkPlugins: MARKDOWN_SYNTAX }
  const usual = { clobberPrefix: 'a-' }
  const parts = takeNotes(text)
  const apart = (
    <>
      {piecesOf(parts?.body ?? '', 1).map((piece) => (
        <Markdown key={String(piece)} {...plugins} remarkRehypeOptions={referencesTo('a-')}>
          {withNoteStubs(String(piece))}
        </Markdown>
      ))}
      <Markdown {...plugins} remarkRehypeOptions={usual} rehypePlugins={[notesAlone]}>
        {parts?.notes}
      </Markdown>
    </>
  )
  const whole = (
    <Markdown {...plugins} remarkRehypeOptions={usual}>
      {text}
    </Markdown>
  )
  const html = (node: ReactNode) => renderToStaticMarkup(node).replaceAll('\n', '')
  expect(html(apart)).toBe(html(whole))
  expect(takeNotes(`\`${text}`)).toBeNull()
})
