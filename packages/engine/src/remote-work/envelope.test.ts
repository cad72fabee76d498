/*
 * Checks the wire format in both directions: what parsing cleans or rejects, how encoding orders
 * the fields, and how long answers and project lists are shortened until the receiver's parser
 * accepts them.
 */
import { expect, test } from 'vitest'
import { encode, newId, parseEnvelope, projectList, truncate } from './envelope'

const id = 'rq_abcDEF012345'
const request = {
  pelmoria: 'at-computer/1',
  type: 'request',
  id,
  project: ' 가게 ',
  title: '[메뉴]',
  task: ' 고쳐 줘',
}
const report = { ...request, type: 'report', request: id, status: 'done', answer: '' }
const list = { ...report, type: 'project-list' }
const parse = (wire: unknown) => parseEnvelope(JSON.stringify(wire))

test('what is read is cleaned, and written with its fields in order', () => {
  // The task keeps its leading space, unlike project and title. The request has no from_title, so
  // fromTitle is the fallback title.
  const read = {
    type: 'request',
    id,
    project: '가게',
    title: '메뉴',
    task: ' 고쳐 줘',
    fromTitle: '대화',
  } as const
  expect(parse(request)).toEqual(read)
  expect(encode(read)).toBe(
    `{"pelmoria":"at-computer/1","type":"request","id":"${id}","project":"가게","title":"메뉴","task":" 고쳐 줘","from_title":"대화"}`,
  )
  // The line break becomes a space, which makes the first two names equal, and the duplicate is
  // dropped.
  expect(parse({ ...list, names: ['a\nb', 'a\t b', 'c'] })).toMatchObject({ names: ['a b', 'c'] })
  // Ids are random, and base64url can contain - and _, which isId rejects. Many rounds make a
  // missed replacement show up.
  for (let n = 0; n < 200; n++) expect(parse({ ...request, id: newId() })).not.toBeNull()
})

test.for([
  ['another version', { ...request, pelmoria: 'at-computer/2' }],
  ['a list', [request]],
  ['an odd id', { ...request, id: 'rq_abcDEF01234-' }],
  ['a title of brackets', { ...request, title: '["]' }],
  ['a blank task', { ...request, task: ' ' }],
  ['a long task', { ...request, task: '가'.repeat(7000) }],
  ['a long project', { ...request, project: 'a'.repeat(201) }],
  ['a sender title that is no text', { ...request, from_title: null }],
  ['an unknown status', { ...report, status: 'cancelled' }],
  ['too many bytes', { ...report, answer: 'a'.repeat(40_000) }],
  ['an unseen name', { ...list, names: ['a', '\u0007'] }],
])('an envelope with %s is rejected', ([, wire]) => {
  expect(parse(wire)).toBeNull()
})

// In the last row, 1 + 4999 × 4 is 19,997 bytes. One more emoji would make 20,001, over the limit
// of 20,000, which does not count the mark.
test.for([
  ['a'.repeat(20_000), 'a'.repeat(20_000)],
  ['a'.repeat(30_000), `${'a'.repeat(20_000)}\n…(잘림)`],
  [`a${'😀'.repeat(6000)}`, `a${'😀'.repeat(4999)}\n…(잘림)`],
])('an answer is cut to its limit, between characters (%#)', ([answer = '', kept]) => {
  expect(truncate({ type: 'report', request: id, status: 'done', answer })).toBe(kept)
})

test('whatever is written can be read, however much JSON makes of it', () => {
  // The text is 20,000 bytes, but JSON writes each escape character as six, which makes 70,000.
  // Here the limit on the whole envelope decides the cut.
  const coloured = { type: 'report', request: id, status: 'done', answer: '\u001b['.repeat(10_000) } as const
  expect(parseEnvelope(encode({ ...coloured, answer: truncate(coloured) }))).not.toBeNull()
  const names = Array.from({ length: 400 }, (_, n) => `${n}${'가'.repeat(100)}`)
  expect(parseEnvelope(encode(projectList(id, names)))).toMatchObject({
    names: expect.arrayContaining([names[100]]),
  })
})
