import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { RunCodeContext } from '../../chat/markdown/run-button'
import { LinkedText } from './linked-text'

const html = (text: string) =>
  renderToStaticMarkup(
    <RunCodeContext value={() => {}}>
      <LinkedText text={text} />
    </RunCodeContext>,
  )

/** A link is written as "[text→address]". */
const draw = (text: string) =>
  html(text)
    .replace(/<a href="(.*?)".*?>(.*?)<\/a>/g, '[$2→$1]')
    .replace(/<\/?(p|div).*?>|\n/g, '')

test.each([
  ['https://a.example/x여기 봐요', '[https://a.example/x→https://a.example/x]여기 봐요'],
  ['(https://a.example/x).요', '([https://a.example/x→https://a.example/x]).요'],
  ['https://a.example/x_(y)요', '[https://a.example/x_(y)→https://a.example/x_(y)]요'],
  ['www.a.example/x,봐요', '[www.a.example/x→http://www.a.example/x],봐요'],
  ['<https://.a.example>', 'https://.a.example'],
  ['하나\n**둘\n셋**', '하나<br/><strong>둘<br/>셋</strong>'],
  ['![그림](https://a.example/a.png)', '[그림→https://a.example/a.png]'],
  ['![그림](data:image/png;base64,AAAA)', '그림'],
  ['![](file:///a.png)[눌러](javascript:alert(1))', '눌러'],
])('%j', (text, drawn) => {
  expect(draw(text)).toBe(drawn)
})

test("a teammate's command has no run button", () => {
  expect(html('```sh\nrm -rf ~\n```')).toContain('복사')
  expect(html('```sh\nrm -rf ~\n```')).not.toContain('실행')
})

test('a pasted log stands as written, a long answer does not', () => {
  const line = '09:00:01 __init__ <b>\n'
  expect(html(line.repeat(1000))).toContain('__init__')
  for (const text of [`${line.repeat(9)}\n`.repeat(100), `\`\`\`\n${line.repeat(1000)}\`\`\`\n__init__`])
    expect(html(text)).toContain('<strong>init</strong>')
})

test('quotes nested so deep that the parser would overflow stand as written', () => {
  expect(draw('>'.repeat(5000))).toMatch(/^(&gt;)+$/)
})
