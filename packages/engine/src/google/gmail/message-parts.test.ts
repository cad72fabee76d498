import { expect, test } from 'vitest'
import { bodyOf, htmlToText } from './message-parts'

const part = (mimeType: string, text: string, filename = '') => ({
  mimeType,
  filename,
  body: { data: Buffer.from(text).toString('base64url') },
})

test.each([
  ['the plain text', [part('text/html', '<p>웹</p>'), part('text/plain', '글')], '글'],
  ['the HTML beside a blank plain part', [part('text/plain', ' \r\n'), part('text/html', '<p>웹</p>')], '웹'],
  ['never a file', [part('text/plain', '파일', 'a.txt')], ''],
])('the body is %s', (_, parts, text) => expect(bodyOf({ parts }).text).toBe(text))

test('HTML loses its tags, scripts and styles', () => {
  const html =
    '<STYLE>p{}</STYLE><h1>제목</h1><p>a&nbsp;&amp;lt;&#39;<br/>b</p><p></p><p></p><script>x()</script>c < d'
  expect(htmlToText(html)).toBe("제목\na &lt;'\nb\n\nc < d")
})

// With quadratic patterns each of these takes minutes.
test.each(['<', '<script', '<br '])('a mail full of "%s" does not hold the engine up', (piece) =>
  expect(htmlToText(`글${piece.repeat(500_000)}`)).toMatch(/^글/),
)
