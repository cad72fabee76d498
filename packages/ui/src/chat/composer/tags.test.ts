import type { NetworkComputer } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { tagMenuOf } from './tag-menus'
import { atNoteOf, taggedComputers, taggedProjects } from './tags'

const projects = Object.entries({
  web: 'web',
  admin: 'Web-admin',
  shop: '가게',
  book: '가게 장부',
  a: '쌍둥이',
  b: '쌍둥이',
  my: 'my web',
}).map(([id, name]) => ({ id, name, dir: `/${id}` }))

const computer = (id: string, more?: Partial<NetworkComputer>): NetworkComputer => ({
  id,
  machine: `${id}-pc`,
  person: '민지',
  mine: false,
  online: true,
  takesWork: true,
  label: null,
  ...more,
})
const computers = [
  computer('off', { online: false, takesWork: false }),
  computer('old', { takesWork: false, mine: true }),
  computer('till', { label: '계산대' }),
  computer('same', { label: 'same-pc' }),
]
const picks = (ids: string[]) => ids.map((id) => ({ id }))

test.each<[string, string[], string[]]>([
  ['#가게에서, (#WEB) 그리고 #가게', [], ['shop', 'web']],
  ['#가게'.normalize('NFD'), [], ['shop']],
  ['#web-admin', [], ['admin']],
  ['#web.', [], ['web']],
  ['#web.js #webs a#web 가#web', [], []],
  ['#쌍둥이', [], []],
  ['#쌍둥이', ['b'], ['b']],
  ['#쌍둥이', ['a', 'b'], []],
  ['#가게 장부', [], ['book']],
  ['#가게 장부', ['shop'], ['shop']],
  ['#가게 와 #가게 장부', ['shop', 'book'], ['shop', 'book']],
])('"%s" with the picks %j tags the projects %j', (text, picked, ids) => {
  expect(taggedProjects(text, projects, picks(picked))).toEqual(ids)
})

test.each([
  ['@계산대에서 @till-pc', ['till']],
  ['@same-pc', ['same']],
  ['@off-pc @old-pc', []],
  ['@till-pc/menu.md @till-pc\\a me@till-pc', []],
])('"%s" tags the computers %j', (text, ids) => {
  expect(taggedComputers(text, computers, picks(['same']))).toEqual(ids)
})

test.each([
  ['보자 #WE', ['보자 #web ', '보자 #Web-admin ', '보자 #my web ']],
  ['@민', ['@계산대 ', '@same-pc ', '@off-pc ', '@old-pc ']],
  ['@s', ['@same-pc ']],
  ['@till', ['@계산대 ']],
  ['#없음', []],
  ['a#', undefined],
  ['#web ', undefined],
  ['@src/', undefined],
])('"%s" is completed to %j', (text, texts) => {
  expect(tagMenuOf(text, { projects, computers })?.rows.map((row) => row.text)).toEqual(texts)
})

test('a computer tells whose it is and whether it takes work', () => {
  expect(tagMenuOf('@', { projects, computers: computers.slice(0, 3) })?.rows).toMatchObject([
    { detail: '민지 · till-pc · 여기서 일을 시작할 수 있어요', disabled: false },
    { detail: '민지 · 꺼져 있어요', disabled: true },
    { detail: '내 컴퓨터 · 앱을 업데이트해야 받아요', disabled: true },
  ])
})

test('"@" says why it offers nothing, but not before the conversation is known', () => {
  expect(atNoteOf('zun', false, false, 0)).toContain('타모에서는 안 돼요')
  expect(atNoteOf('session', false, false, 0)).toBeUndefined()
  expect(atNoteOf('session', false, true, 0)).toContain('부를 수 없어요')
  expect(atNoteOf('session', true, true, 0)).toContain('찾지 못했어요')
  expect(atNoteOf('session', true, true, 1)).toBeUndefined()
})
