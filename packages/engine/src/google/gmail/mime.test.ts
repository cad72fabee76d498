/*
 * Checks outgoing mails by building them with `mimeBytes` and mostly reading them back through
 * `readWithPython`, so that names, texts and files are judged by a parser other than the code that
 * wrote them. The cases cover Korean text, pasted recipient lists, attachments, line breaks in the
 * input and reply headers. The last test compares the exact lines instead, which is possible
 * because a mail without files has no random boundary.
 */
import { randomBytes } from 'node:crypto'
import { expect, test } from 'vitest'
import { readWithPython } from '../../../testing/python-email'
import { testWith } from '../../../testing/test-with'
import { mimeBytes } from './mime'

const withPython = testWith('python3')

const MAIL = { to: 'a@example.com', subject: 'Hello', body: '안녕하세요\n감사합니다' }
const FROM = 'me@example.com'
/**
 * The headers that end each mail without files. With files, the transfer encoding belongs to the
 * parts instead.
 */
const CONTENT = ['MIME-Version', 'Content-Type', 'Content-Transfer-Encoding']

withPython('Korean names, subjects and texts are read back', () => {
  const subject = '아주 긴 제목 🥐 '.repeat(12).trim()
  const raw = mimeBytes(
    {
      ...MAIL,
      subject,
      to: '김민준 <a@example.com>, "이, \\"서연\\"" <b@example.com>,Bob <c@example.com>',
      cc: '"박서준 (우리밀)"<d@example.com>',
      bcc: 'e@example.com (최지우)',
    },
    FROM,
  )
  // Headers use encoded words and the body is base64, so no byte above 127 may remain.
  expect(raw.every((byte) => byte < 128)).toBe(true)
  expect(readWithPython(raw)).toMatchObject({
    to: [
      ['김민준', 'a@example.com'],
      ['이, "서연"', 'b@example.com'],
      ['Bob', 'c@example.com'],
    ],
    cc: [['박서준 (우리밀)', 'd@example.com']],
    bcc: [['', 'e@example.com']],
    subject,
    text: MAIL.body,
    defects: [],
  })
})

withPython('everyone gets the mail, however the list was pasted', () => {
  // Semicolons separate people except in quotes or comments, and the trailing one adds nobody.
  // `<팀장>` holds no `@`, so it stays part of the name.
  const raw = mimeBytes(
    {
      ...MAIL,
      to: '김민준 <a@example.com>; "이; 서연" <b@example.com>;',
      cc: '김민준 <a@example.com> 박 <팀장> <b@example.com> (서울; 본사)\nBob <c@example.com>',
      bcc: 'a@example.com  b@example.com\nc@example.com',
    },
    FROM,
  )
  const copied = {
    ...MAIL,
    to: 'a@example.com\n김민준 <b@example.com>\u200b\nc@example.com\nc@example.com <d@example.com>',
    cc: '김민준\ta@example.com\n이 서연\tb@example.com',
    bcc: '[Shop] Kim <a@example.com>, Team: Lee <b@example.com> c@example.com (서울) d@example.com',
  }
  // Names such as `Team: Lee` come back whole because they are put in quotes. Unquoted, the colon
  // would start a group.
  expect(readWithPython(mimeBytes(copied, FROM))).toMatchObject({
    to: [
      ['', 'a@example.com'],
      ['김민준', 'b@example.com'],
      ['', 'c@example.com'],
      ['c@example.com', 'd@example.com'],
    ],
    cc: [
      ['김민준', 'a@example.com'],
      ['이 서연', 'b@example.com'],
    ],
    bcc: [
      ['[Shop] Kim', 'a@example.com'],
      ['Team: Lee', 'b@example.com'],
      ['', 'c@example.com'],
      ['', 'd@example.com'],
    ],
    defects: [],
  })
  expect(readWithPython(raw)).toMatchObject({
    to: [
      ['김민준', 'a@example.com'],
      ['이; 서연', 'b@example.com'],
    ],
    cc: [
      ['김민준', 'a@example.com'],
      ['박 <팀장>', 'b@example.com'],
      ['Bob', 'c@example.com'],
    ],
    bcc: ['a', 'b', 'c'].map((name) => ['', `${name}@example.com`]),
    defects: [],
  })
})

withPython('files of every length are read back, with their names', () => {
  // The sizes surround the line length of 76 base64 characters. 56 and 57 bytes both give exactly
  // 76, 58 give 80 and so a second line, and 114 give two full lines. 0 checks an empty file.
  const files = [0, 1, 56, 57, 58, 114, 5000].map((size) => ({
    name: `견적서 (최종)'s ${size}.pdf`,
    mimeType: 'application/pdf',
    data: randomBytes(size),
  }))
  const text = { name: '회의록.md', mimeType: 'text/markdown', data: Buffer.from('금요일까지') }
  const mail = { name: '받은 메일.eml', mimeType: 'message/rfc822', data: Buffer.from('Subject: a\r\n\r\nb') }
  // The names are given with their Korean letters split, and must come back joined.
  const given = [...files, text, mail].map((file) => ({ ...file, name: file.name.normalize('NFD') }))
  expect(readWithPython(mimeBytes(MAIL, FROM, undefined, { files: given }))).toMatchObject({
    text: MAIL.body,
    fileTexts: ['금요일까지'],
    files: [...files, text, { ...mail, mimeType: 'application/octet-stream' }].map(
      ({ name, mimeType, data }) => [name, mimeType, data.toString('base64')],
    ),
    defects: [],
  })
})

withPython.for(['\r\n', '\n', '\r'])('no input adds a header or a part with %j', (end) => {
  // If a line break survived in a header, `X-Evil` would start a line of its own. The body may
  // keep its breaks, since base64 hides them.
  const evil = `${end}X-Evil: 1${end}${end}body`
  const mail = {
    to: `김 <a@example.com>${evil}`,
    cc: `b@example.com${evil}`,
    bcc: evil,
    subject: `a${evil}`,
    body: evil,
  }
  // In the name, the quote and each line break become `_`. The type no longer has the form of a
  // type, so the general one replaces it.
  const files = [{ name: `a"${evil}.txt`, mimeType: `text/plain${evil}`, data: Buffer.from('x') }]
  const raw = mimeBytes(
    mail,
    FROM + evil,
    { messageId: `<1@x>${evil}`, references: `<0@x${evil}>` },
    { files },
  )
  expect(raw.toString()).not.toMatch(/[\r\n]X-Evil/)
  // `Bcc` appears although it holds no address, because text remains once its breaks are gone. The
  // broken id in `references` is dropped, which leaves only the answered one.
  expect(readWithPython(raw)).toMatchObject({
    headers: [
      'From',
      'To',
      'Cc',
      'Bcc',
      'Subject',
      'In-Reply-To',
      'References',
      'MIME-Version',
      'Content-Type',
    ],
    text: evil,
    files: [[`a_${evil.replace(/[\r\n]/g, '_')}.txt`, 'application/octet-stream', 'eA==']],
  })
})

// The answered id moves to the end of `References` and appears once. `none` has no angle brackets
// and so is no id, and then the earlier references are left out too.
withPython.for([
  ['<3@x>', '<1@x> <3@x>\r\n <2@x>', { inReplyTo: '<3@x>', references: '<1@x> <2@x> <3@x>' }],
  ['none', '<1@x>', { headers: ['From', 'To', 'Subject', ...CONTENT] }],
] as const)('a reply to %s', ([messageId, references, expected]) =>
  expect(readWithPython(mimeBytes(MAIL, FROM, { messageId, references }))).toMatchObject(expected),
)

// 57 bytes become 76 characters, or 19 groups of four. That fills the line, so a line break
// follows it and the split ends with an empty string.
test('ASCII stays as it was written, and a full last line is ended', () => {
  const to = '"Kim, M" <a@example.com>, b@example.com (Bob)'
  expect(
    mimeBytes({ to, subject: 'Hi', body: 'a'.repeat(57) }, FROM, undefined, { mark: true })
      .toString()
      .split('\r\n'),
  ).toEqual([
    `From: ${FROM}`,
    `To: ${to}`,
    'Subject: Hi',
    'X-Pelmoria-Draft: 1',
    'MIME-Version: 1.0',
    'Content-Type: text/plain; charset=UTF-8',
    'Content-Transfer-Encoding: base64',
    '',
    'YWFh'.repeat(19),
    '',
  ])
})
