/*
 * Feeds HTML strings to the functions that read a page's meta tag and inline its stylesheets; no
 * file is touched. `meta` and `link` build the tags, and `DEFAULTS` is the result without valid
 * entries, so a table row names just the fields that differ.
 */
import type { FrameMeta } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { frameSize } from './frame-meta'
import { withThemes, withTokens } from './inline-styles'

const meta = (content: string) => `<meta name="pelmoria-frame" content="${content}">`
const DEFAULTS = {
  width: 1440,
  height: null,
  deck: null,
  group: null,
  transition: null,
  from: null,
  hidden: false,
}

// In the first row the first all-digit width, 100, is below 240, and the later 390 is not tried.
// Height 9000 exceeds 8000, so it becomes null and takes deck, hidden and transition with it. In
// the second row `wide` is not a number, so the search goes on to 390.
test.each<[string, Partial<FrameMeta>]>([
  [meta('width=100,width=390,height=9000,deck=a,hidden=1,transition=fade'), {}],
  [
    meta(' WIDTH = wide, Width = 390 , group = 가입 흐름 ,from=계획 1.JSON'),
    { width: 390, group: '가입 흐름', from: '계획 1.JSON' },
  ],
  [
    meta('height=900,deck=q-3,hidden=1,Transition=Fade'),
    { height: 900, deck: 'q-3', hidden: true, transition: 'fade' },
  ],
  [meta(`group=${'a'.repeat(41)},from=a..json`), {}],
  [`${' '.repeat(8192)}${meta('width=390')}`, {}],
  ["\n<!-- @dsCard group=' 색 ' -->", { group: '색' }],
  [`<!-- @dsCard group="색" -->${meta('group=글자')}`, { group: '글자' }],
  [`${' '.repeat(512)}<!-- @dsCard group="색" -->`, {}],
])('frame meta %#', (html, read) => {
  expect(frameSize(html)).toEqual({ ...DEFAULTS, ...read })
})

test('a slide is hidden and has a transition without a deck in its meta', () => {
  expect(frameSize(meta('hidden=1,transition=none'), true)).toMatchObject({
    hidden: true,
    transition: 'none',
  })
})

const link = (href: string) => `<link rel="stylesheet" href='${href}'>`

test('the tokens are inlined once, to the letter, and cannot close their element', () => {
  const html = `${link('../design-system/Tokens.css')}|${link('tokens.css')}|${link('other/tokens.css')}`
  expect(withTokens(html, '$& </STYLE>')).toBe(
    `<style data-pelmoria-tokens>$& <\\/style></style>||${link('other/tokens.css')}`,
  )
  expect(withTokens(html, null)).toBe(html)
})

test('a theme is inlined once; one that is missing or over the budget keeps its link', () => {
  // `large` alone would just fit, but the 2 characters of `$1` are counted first, and 2 + 524,288
  // exceeds 524,288.
  const themes = new Map([
    ['밤', '$1'],
    ['large', 'x'.repeat(512 * 1024)],
  ])
  const kept = ['themes/large.css', 'themes/none.css', 'themes/../밤.css'].map(link).join('')
  expect(
    withThemes(link('./themes/밤.css') + link('themes/밤.css') + kept, (name) => themes.get(name) ?? null),
  ).toBe(`<style data-pelmoria-theme="밤">$1</style>${kept}`)
})
