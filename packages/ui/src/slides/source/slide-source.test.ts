// @ts-expect-error -- pages are compiled without the types of Node
import { setFlagsFromString } from 'node:v8'
import { afterAll, expect, test } from 'vitest'
import { editorElements, mapSelection, notesOf } from './slide-source'
import { themeVars } from './theme-vars'

// A browser does so by itself once a window has compiled many expressions.
setFlagsFromString('--no-regexp-optimization')
// The flag applies to the whole process, so it is set back for tests that may run there later.
afterAll(() => setFlagsFromString('--regexp-optimization'))

test('the notes are the text of every notes element', () => {
  // The first aside lacks the attribute and is left out. The entity is decoded, nested tags add
  // only their text, and the outer whitespace is trimmed after joining.
  const page =
    '<aside>곁글</aside><aside data-notes> 하나 &amp; <b>둘</b></aside><p><aside data-notes>셋\n</aside>'
  expect(notesOf(page)).toBe('하나 & 둘\n셋')
})

test('a selection follows its elements while their number stays', () => {
  const page = (...marks: number[]) => marks.map((at) => `<p data-pmx-at="${at}"></p>`).join('')
  // 20 is the third mark and becomes 25, 0 stays 0, and 7 belongs to no element and is dropped.
  // The result keeps the order of the selection, not that of the page.
  expect(mapSelection(page(0, 10, 20), page(0, 15, 25), [20, 7, 0])).toEqual([25, 0])
  expect(mapSelection(page(0, 10), page(0, 10, 20), [10])).toEqual([])
})

test('selected elements are described without their marks, in one short line', () => {
  // Twice the length at which a `+` in the shortening expression is said to fail.
  const picture = `<img data-pmx-at="1" src="data:image/png;base64,${'A'.repeat(8_000_000)}">`
  const page = `${picture}<H1 data-pmx-at="5" class="a">가\n  <b data-pmx-at="9">나</b></H1>`
  // The results follow the order asked for, so the heading comes before the image. 77 matches no
  // element and is skipped.
  const [heading, image, ...others] = editorElements(page, [5, 77, 1])
  expect(heading).toEqual({ at: 5, tag: 'h1', head: '<h1 class="a">가 <b>나</b></h1>' })
  // The 14 literal characters and 106 more make up the default maximum of 120, and the ellipsis
  // comes on top.
  expect(image?.head).toMatch(/^<img src="data.{106}…$/)
  expect(others).toEqual([])
})

test('the theme offers its colours and text sizes, resolved', () => {
  // Each name left out below breaks one rule: it is in a comment, blank, circular, upper case,
  // outside a style element, or not a colour or text size.
  const page = `<p style="--inline: #111"></p><style>:root {
    /* --old: #000; */ --empty: ;
    --color-accent: LIGHT-DARK(rgb(1, 2, 3), #fff); --brand: var(--color-accent); --ink: var(--none, black);
    --a: var(--b); --b: var(--a); --Primary: #123; --paper: url(x.png);
    --spacing-lg: 24px; --textual: 2px; --text-xl: clamp(1rem, 2vw, 3rem); --text-color: #abc; --fs: 1.5em }
  </style><style>p { --brand: #999 }</style>`
  const { colors, sizes } = themeVars(page)
  expect(colors.map(({ name, value }) => `${name}: ${value}`)).toEqual([
    '--color-accent: rgb(1, 2, 3)',
    '--brand: rgb(1, 2, 3)',
    '--ink: black',
    '--text-color: #abc',
  ])
  // `--textual` shows that the prefix must end at a hyphen or at the end of the name, and
  // `--spacing-lg` that a length alone is not enough.
  expect(sizes.map(({ name }) => name)).toEqual(['--text-xl', '--fs'])
})
