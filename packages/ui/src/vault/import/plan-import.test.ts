import type { VaultItemView } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { originOf, planImport } from './plan-import'
import { IMPORT_COPY as WHY } from './texts'

const KEPT: VaultItemView = {
  id: '1',
  name: 'bank',
  kind: 'login',
  origins: ['https://bank.example'],
  fields: [{ name: 'username', type: 'text', secret: false, size: 2, text: 'me' }],
  grants: [],
  createdAt: 0,
  updatedAt: 0,
}
const HEADER = 'url,username,password\n'
const rowsOf = (text: string) => {
  const plan = planImport(text, [KEPT])
  if ('why' in plan) throw new Error(plan.why)
  return plan.rows
}

test.each([
  'name,url,username,password,note\nA b,https://a.example/in?x=1,me, pw ,',
  '"url","username","password","httpRealm","formActionOrigin"\n"https://a.example","me"," pw ",,"https://b.example"',
  'Title,Website,URL,Username,Password,OTPAuth\n,b.example,a.example, me , pw ,',
  'folder,login_uri,Login Username,login_password\n,"https://a.example,https://b.example",me, pw ',
  '사이트 주소,이메일,비번\na.example,me, pw ',
])('the export %j gives one login', (text) => {
  expect(rowsOf(text)).toEqual([
    {
      line: 2,
      status: 'new',
      origin: 'https://a.example',
      username: 'me',
      name: 'a-example',
      password: ' pw ',
    },
  ])
})

test.each([
  ['tooBig', 'a'.repeat(2_097_153), WHY.tooBig],
  ['encoding', `${HEADER}a,\uFFFD,c`, WHY.encoding],
  ['quote', `${HEADER}a,"b,c`, WHY.quote],
  ['noRows', HEADER, WHY.noRows],
  ['tooMany', HEADER + 'a,b,c\n'.repeat(2001), WHY.tooMany],
  ['ambiguous', 'url,URL,id,pw\na,b,c,d', WHY.ambiguous('사이트 주소')],
  ['noHeader', 'a.example,me,pw\nb.example,me,pw', WHY.noHeader],
])('a whole file is refused: %s', (_, text, why) => {
  expect(planImport(text, [])).toEqual({ why })
})

test('each record is added or skipped on its own', () => {
  const rows = rowsOf(`name,url,username,password,note
Shop,a.example,me,pw,  메모

bank,a.example,you,pw,${'긴'.repeat(201)}
shop,a.example,they,pw,"two
lines"
,a.example,me,other,
,bank.example,me,pw,
,a.example,me
, ,me,pw,
,http://a.example,me,pw,
,a.example,,pw,
,a.example,us,,`)
  expect(
    rows.map((row) => (row.status === 'new' ? [row.line, row.name, row.note] : [row.line, row.why])),
  ).toEqual([
    [2, 'shop', '메모'],
    [3, 'a-example', undefined],
    [4, 'a-example-2', undefined],
    [5, WHY.dup(2)],
    [6, WHY.kept('bank')],
    [7, WHY.cells],
    [8, WHY.noSite],
    [9, WHY.notHttps],
    [10, WHY.noUser],
    [11, WHY.noPassword],
  ])
})

test('a site keeps its port, and only https without a user counts', () => {
  expect(originOf('a.example:8443/in')).toBe('https://a.example:8443')
  expect(['https://me@a.example', 'android://x@com.app/', 'mailto:me'].filter(originOf)).toEqual([])
})
