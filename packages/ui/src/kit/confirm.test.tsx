import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { Confirm } from './confirm'

test.each([
  ["'왜? 안 돼?'을 지울까요?", '되돌릴 수 없어요', ["'왜? 안 돼?'을 지울까요?", '되돌릴 수 없어요']],
  ["'왜? 안 돼?'을 지울까요? 되돌릴 수 없어요", undefined, ["'왜? 안 돼?'을 지울까요?", '되돌릴 수 없어요']],
  ['이 녹음을 지울까요?', undefined, ['이 녹음을 지울까요?']],
])('%j with the detail %j', (text, detail, lines) => {
  const question = { text, detail, answer: '지우기', run: () => {} }
  const html = renderToStaticMarkup(<Confirm question={question} onClose={() => {}} />)
  expect(
    [...html.matchAll(/<p[^>]*>(.*?)<\/p>/g)].map(([, line]) => line?.replaceAll('&#x27;', "'")),
  ).toEqual(lines)
})
