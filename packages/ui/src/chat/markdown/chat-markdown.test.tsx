/*
 * Renders Markdown to static HTML and looks for expected fragments in it. The table covers single
 * chat messages: HTML shown as text, emphasis directly before Korean particles, dates, list
 * numbers and refused addresses. The other tests cover line breaks in a document and footnotes of
 * two messages on one page.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { ChatMarkdown } from './chat-markdown'

const draw = (text: string) => renderToStaticMarkup(<ChatMarkdown text={text} />)

// In standard Markdown a line that starts with "2026. " begins an ordered list, but here such
// dates must stay text. "3." and "7." do form a list, and each item keeps its number through its
// value attribute.
test.each<[markdown: string, html: string]>([
  ['<b onclick="x()">굵게</b>', '&lt;b onclick=&quot;x()&quot;&gt;굵게&lt;/b&gt;'],
  ['| 준비물 |\n|---|\n| 밀가루<br>소금 |', '<td>밀가루<br/>\n소금</td>'],
  ['3~5초, 메모리는 10~20MB', '<p>3~5초, 메모리는 10~20MB</p>'],
  ['~~취소~~한 일', '<del>취소</del>한 일'],
  ['~~취소(예정)~~된 일', '<del>취소(예정)</del>된 일'],
  ['**중요(필수)**는 **50%**가', '<strong>중요(필수)</strong>는 <strong>50%</strong>가'],
  ['값은**"참"**이고 *`a`*를', '값은<strong>&quot;참&quot;</strong>이고 <em><code>a</code></em>를'],
  ['값 __굵게__은 __둘__도', '<p>값 <strong>굵게</strong>은 <strong>둘</strong>도</p>'],
  ['__init__은 한글__변수__이름', '<p>__init__은 한글__변수__이름</p>'],
  ['\\_\\_굵게\\_\\_은', '<p>__굵게__은</p>'],
  ['2026. 12. 27. **회의**\n2026. 12. 28.', '<p>2026. 12. 27. <strong>회의</strong><br/>\n2026. 12. 28.</p>'],
  ['**제목:** 견적\n**받는 사람:** 김 대리', '견적<br/>\n<strong>받는'],
  ['서울시<br>\n중구', '<p>서울시<br/>\n중구</p>'],
  ['2020. 개업\n2026. 이사', '<p>2020. 개업<br/>\n2026. 이사</p>'],
  ['- 12. 28. 발표\n- 마감', '<li>12. 28. 발표</li>'],
  ['1. 2026. 1. 5.에', '<ol>\n<li>2026. 1. 5.에</li>'],
  ['3. 납품일\n7. 위약금', '<li value="3">납품일</li>\n<li value="7">위약금</li>'],
  ['1. 하나\n1. 둘', '<li>하나</li>\n<li>둘</li>'],
  ['[열기](javascript:alert(1))', '<p>열기</p>'],
  ['[문서](docs/plan.md)', '<p>문서</p>'],
  ['[안내](https://example.com)', '<a href="https://example.com" target="_blank" rel="noreferrer">안내</a>'],
  ['![구조도](https://example.com/a.png)', '<a href="https://example.com/a.png"'],
  ['![구조도](file:///a.png)', '<p>구조도</p>'],
  ['![점](data:image/png;base64,iVBORw0KGgo=)', '<img src="data:image/png;base64,iVBORw0KGgo=" alt="점"/>'],
])('%s is drawn as %s', (markdown, html) => {
  expect(draw(markdown)).toContain(html)
})

test('the lines of a document that was wrapped run on', () => {
  // With fromStart the text counts as a document, so a single newline stays a newline and does not
  // become a <br/>.
  expect(renderToStaticMarkup(<ChatMarkdown text={'긴 글의\n한 문단'} fromStart />)).toContain('긴 글의\n한')
})

test('a footnote leads to the note of its own message', () => {
  const note = '각주[^1]\n\n[^1]: 풀이'
  const html = renderToStaticMarkup(
    <>
      <ChatMarkdown text={note} />
      <ChatMarkdown text={note} />
    </>,
  )
  const targets = [...html.matchAll(/ href="#([^"]+)"/g)].map(([, id]) => id)
  // Each message has one link to its note and one back, so two messages give 2 × 2 = 4 targets.
  // With a shared prefix only 2 would differ.
  expect(new Set(targets).size).toBe(4)
  for (const target of targets) expect(html).toContain(` id="${target}"`)
})
