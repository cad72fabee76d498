/*
 * Pins the exact output of `slideDoc` for single slides, and the escaping and fallback values that
 * `buildDeckHtml` applies to a whole page.
 */
import { expect, test } from 'vitest'
import { buildDeckHtml, slideDoc } from './deck-html'
import { SLIDE_JS } from './player-scripts'

// The nested case needs depth counting: the inner end tag and the one inside a comment must not
// end the notes. Unclosed notes or comments take the rest of the page with them.
test.each([
  ['<p data-pmx-at="12" id="a">$&</p>', '<p id="a">$&</p>'],
  ['앞<ASIDE class="a>b" DATA-NOTES>메\n모</Aside >뒤<aside data-notes="">또</aside>', '앞뒤'],
  ['앞<aside data-notes>메<aside>속</aside><!-- </aside> -->모</aside>뒤', '앞뒤'],
  ['앞<aside data-notes>닫지 않은 메모', '앞'],
  ['<aside data-notes-like>옆</aside>', '<aside data-notes-like>옆</aside>'],
  ['<script>"<aside data-notes>"</script>뒤', '<script>"<aside data-notes>"</script>뒤'],
  [
    '앞<!-- pmx-comment {"text":"고쳐요"} --!><!-- 남아요 -->뒤<!--pmx-comment 열린 채',
    '앞<!-- 남아요 -->뒤',
  ],
])('marks, notes and comments stay at home: %s', (source, shown) => {
  expect(slideDoc(source)).toBe(`${shown}<script>${SLIDE_JS}</script>`)
})

test('nothing of a title or a slide leaves its place', () => {
  // Width 99.6 is rounded to 100; the null height and transition fall back to 1080 and "fade".
  const html = buildDeckHtml(
    [{ html: '"></iframe>&', width: 99.6, height: null, transition: null }],
    '</title>',
  )
  expect(html).toContain('<title>&lt;/title&gt;</title>')
  expect(html).toContain('data-w="100" data-h="1080" data-transition="fade"')
  // Only the quote could end `srcdoc`, so ">" stays as it is.
  expect(html).toContain('srcdoc="&quot;></iframe>&amp;<script>')
})
