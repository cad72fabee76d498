/*
 * Pins down how a slide's HTML is edited as plain text, and how new slides and deck folders get
 * their names. The expected pages are compared letter for letter, so text outside the edited tag
 * has to survive untouched.
 */
import { expect, test } from 'vitest'
import { deckSlug, newSlideName } from './slide-names'
import { layoutLabel, slideFromLayout, withDeckTheme, withFrameMeta, withMeta } from './slide-text'
import { SLIDE_COPY } from './texts'

const meta = (content = '') => `<meta name="pelmoria-frame" content="${content}">`

// `<header>` must not pass for a head tag, and a byte order mark has to stay the very first
// character.
test.each([
  ['<!doctype html><HEAD lang=ko><p>', `<!doctype html><HEAD lang=ko>\n${meta()}<p>`],
  ['<!DOCTYPE html><header>', `<!DOCTYPE html>\n${meta()}<header>`],
  ['\uFEFF<header>', `\uFEFF${meta()}\n<header>`],
  [`<head>${meta('a=1')}`, `<head>${meta('a=1')}`],
])('%j gets its meta tag behind the head tag or the doctype', (page, expected) => {
  expect(withMeta(page)).toBe(expected)
})

test('one key of the meta tag is set or removed', () => {
  // The `$&` would be expanded if the page were ever used as a replacement pattern.
  const page = (content: string) => `<p>$&</p>${meta(content)}<p>`
  expect(withFrameMeta(page(' width=1920 ,, Transition=fade, hidden=1'), 'transition', 'slide')).toBe(
    page('width=1920,hidden=1,transition=slide'),
  )
  expect(withFrameMeta(page('hidden=1'), 'hidden', null)).toBe(page(''))
  // The spaces push the tag out of the part of the text that is searched.
  expect(() => withFrameMeta(' '.repeat(8192) + meta(), 'hidden', '1')).toThrow(SLIDE_COPY.slideNoMeta)
})

test('the theme is inlined once, letter for letter', () => {
  const comment = '<!-- <link href="theme.css"> -->'
  // The commented link and my-theme.css stay. Of the two real theme links, the first becomes the
  // style and the second disappears.
  const page = `${comment}<link href="theme.css"><link href='../theme.css'><link href="my-theme.css">`
  expect(withDeckTheme(page, 'a{content:"$& $$</STYLE>"}')).toBe(
    `${comment}<style data-pelmoria-theme="deck">a{content:"$& $$<\\/style>"}</style><link href="my-theme.css">`,
  )
})

test('a layout becomes a slide of its deck', () => {
  const layout = `${meta('width=1280,layout=x,label=표지 A+,hidden=1,deck=d,transition=none')}<link href='../theme.css'>`
  expect(layoutLabel(layout)).toBe('표지 A+')
  expect(slideFromLayout(layout, { width: 800, height: 600 })).toBe(
    `${meta('transition=none,width=800,height=600')}<link href='theme.css'>`,
  )
})

test.each([
  [[], '01.html'],
  [['end.html', 'intro.html'], '03.html'],
  [['01.html', '99.HTM'], '100.html'],
])('a new slide among %j is %s', (current, name) => {
  expect(newSlideName(current)).toBe(name)
})

// In the last row, a cut at 40 characters would leave a hyphen at the end, so 39 letters remain.
test.each([
  ['Crème', 'cre-me'],
  ['분기보고', 'deck'],
  ['_Q3--plan_', 'q3-plan'],
  [`${'a'.repeat(39)}_b`, 'a'.repeat(39)],
])('the folder for the canvas deck %s is %s', (name, slug) => {
  expect(deckSlug(name)).toBe(slug)
})
