/*
 * Checks that an edit changes only its own part of the stored Markdown. `load` and `write` play
 * the editor: a source becomes nodes, these are written as `opened`, and a changed `edited` goes
 * with it to keepUntouched. A table fixes exact results, while the CommonMark examples and seeded
 * random documents cover many combinations. The cutting into pieces and the key cache, on which
 * the comparison of blocks rests, have tests of their own.
 */
import { tests } from 'commonmark-spec'
import type { Root, RootContent } from 'mdast'
import { expect, test } from 'vitest'
import { blocks, markdown, normal } from './blocks'
import { keepUntouched } from './keep-untouched'

/** Imitates what the editor holds after loading a text: inline links, and no definitions. */
const load = (text: string): RootContent[] => {
  const { children } = markdown.runSync(markdown.parse(text), text) as Root
  const urls = new Map(
    children.flatMap((node) => (node.type === 'definition' ? [[node.identifier, node.url]] : [])),
  )
  // JSON.stringify also walks the link returned here, so its children are converted too. Returning
  // undefined leaves the property out.
  const inline = (key: string, value: { type?: string; identifier?: string; children?: unknown } | null) => {
    if (key === 'position') return undefined
    if (value?.type !== 'linkReference') return value
    return { type: 'link', title: null, url: urls.get(value.identifier ?? ''), children: value.children }
  }
  return JSON.parse(
    JSON.stringify(
      children.filter(({ type }) => type !== 'definition'),
      inline,
    ),
  )
}
const write = (children: RootContent[]) => markdown.stringify({ type: 'root', children })

/**
 * `from` is searched in the editor's text, not in the source: the case with "* 빵" removes "- ",
 * because the writer uses that bullet. A string replaces only its first occurrence.
 */
const save = (source: string, from: string | RegExp, to: string) => {
  const opened = write(load(source))
  return keepUntouched(source, opened, opened.replace(from, to))
}

/**
 * Uses forms that the writer would change, such as an underlined heading, "*" bullets and "__", so
 * a block that is rewritten needlessly shows in the result.
 */
const STYLED =
  '\n\nTitle\n=====\n* one\n* two\n\n\nold __text__\n\n\n\n    code\n\n| a   | b |\n|-----|---|\n\n\n'
/**
 * No link uses `[t]`, but it has to survive as well, because `load` removes all top-level
 * definitions.
 */
const LINKED = 'first\n\n[shop][s]\n\n[s]: /shop\n[t]: /tea\n\n\nlast\n'

// Each row has a name, the source, the text to find in `opened`, its replacement and the text to
// store. When a reference link is deleted, its slot is gone, so the definitions behind it move to
// the end.
test.each<[string, string, string | RegExp, string, string]>([
  ['a changed paragraph', STYLED, 'old', 'new', STYLED.replace('old __text__', 'new **text**')],
  ['CRLF', '* a\r\n\r\nold\r\nline\r\n', 'line', 'line\n\nmore', '* a\r\n\r\nold\r\nline\r\n\r\nmore\r\n'],
  ['a byte-order mark', '\uFEFF* a\n\nold\n\n__b__', 'old', 'new', '\uFEFF* a\n\nnew\n\n__b__'],
  ['a change beside a reference link', LINKED, 'last', 'end', LINKED.replace('last', 'end')],
  ['a changed reference link', LINKED, '[shop]', '[store]', LINKED.replace('[shop][s]', '[store](/shop)')],
  ['a deleted reference link', LINKED, '[shop](/shop)\n\n', '', 'first\n\nlast\n\n[s]: /shop\n[t]: /tea\n'],
  ['a block at the very top', '\n\n* a\n', /^/, 'new\n\n', 'new\n\n* a\n'],
  ['the same behind definitions', '\n[s]: /s\n\n\n* a\n', /^/, 'new\n\n', '\n[s]: /s\n\nnew\n\n* a\n'],
  ['everything deleted', '* a\n\nb\n', /.*/s, '', '\n'],
  ['everything deleted but definitions', 'a\n\n[s]: /s\n', /.*/s, '', '\n\n[s]: /s\n'],
  ['one of two equal paragraphs deleted', '__a__\n\n\n__a__\n', '**a**\n\n', '', '__a__\n'],
  ['a split paragraph', '# h\na b\n* c\n', 'a b', 'a\n\nb', '# h\n\na\n\nb\n\n* c\n'],
  ['Korean emphasis and ranges', '**50%**가 3~5초 old\n', ' old', '', '**50%**가 3\\~5초\n'],
  ['dates', '2026. 1. 5.\n2026. 1. 6. old\n', ' old', '', '2026\\. 1. 5.\\\n2026\\. 1. 6.\n'],
  ['a task list', '* [x] old\n* [ ] b\n', 'old', '**50%**가', '- [x] **50%**가\n- [ ] b\n'],
  ['the first of two lists', '* a\n* b\n\n- c\n', 'b', 'd', '* a\n* d\n\n- c\n'],
  ['the second of two lists', '1. a\n\n1) b\n2) c\n', 'b', 'd', '1. a\n\n1) d\n2) c\n'],
  ['a heading reworded', '# 목표\n매출 늘리기\n', '목표', '계획', '# 계획\n매출 늘리기\n'],
  ['a heading made a paragraph', '# 목표\n매출 늘리기\n', '# ', '', '목표\n\n매출 늘리기\n'],
  ['the same above a definition', '# 목표\n[s]: /s\n', '# ', '', '목표\n\n[s]: /s\n'],
  ['a list made a paragraph', '할 일\n* 빵\n', '- ', '', '할 일\n\n빵\n'],
  ['the text before an indented list deleted', 'x\n\n  - a\n  - b\n', 'x\n\n', '', '  - a\n  - b\n'],
  ['an indented list edited', 'x\n\n  - a\n    - b\n', 'a', 'c', 'x\n\n- c\n  - b\n'],
  [
    'indented code that comes to follow a list',
    '* a\n\nx\n\n    code\n',
    'x\n\n',
    '',
    '* a\n\n```\ncode\n```\n',
  ],
  ['text behind a fence that was never closed', '```\ncode', /$/, '\nnew\n', '```\ncode\n```\n\nnew\n'],
])('%s', async (_, source, from, to, stored) => {
  expect(await save(source, from, to)).toBe(stored)
})

/**
 * The specification shows tabs as arrows.
 */
const EXAMPLES = tests.map((example) => example.markdown.replaceAll('→', '\t'))

test('every CommonMark example stays to the byte under a changed heading', { timeout: 120_000 }, async () => {
  // Without this, an empty or shortened list of examples would pass unnoticed.
  expect(EXAMPLES.length).toBe(652)
  for (const example of EXAMPLES) {
    const source = `# old\n${example}`
    // The heading comes first, so `replace` finds its "old" and not one inside the example.
    const opened = String(markdown.stringify({ type: 'root', children: load(source) }))
    expect(await keepUntouched(source, opened, opened.replace('old', 'new'))).toBe(`# new\n${example}`)
  }
})

const places = async (text: string, length: number) =>
  (await blocks(text, length)).map(({ type, start, end }) => [type, start, end])

test('a text has the same blocks wherever it is cut into pieces', async () => {
  for (let n = 0; n < EXAMPLES.length; n += 3) {
    const text = EXAMPLES.slice(n, n + 3)
      .join('\n')
      .replaceAll('\n', n % 2 ? '\n' : '\r\n')
    // Piece lengths from 1 to 20 cut wherever a cut is allowed. With the length of the whole text,
    // no line break is found behind it, so everything is parsed as one piece.
    expect(await places(text, 1 + (n % 20)), text).toEqual(await places(text, text.length))
  }
})

test.each(['', '앞\n\n', '\n\n', '# 제목\n', '앞의 글\n'])(
  'so does one with a long table below %j',
  async (above) => {
    // These rows have over a thousand characters, far more than the piece length of 100 used
    // below, so the table cannot fit in the first stretch.
    const rows = '| [가][r] | 나 |\n다|라\n'.repeat(60)
    // What follows decides where the table ends: a blank line or a quote ends it, but plain text
    // directly below is read as another row.
    for (const below of ['', '\n끝', '\n    code\n', '> 끝\n', '끝\n\n| e |\n|---|\n| f |'])
      for (const lineEnd of ['\n', '\r\n']) {
        const text = `${above}| a | b |\n|---|:-:|\n${rows}${below}`.replaceAll('\n', lineEnd)
        expect(await places(text, 100), text).toEqual(await places(text, text.length))
      }
  },
)

/**
 * `N` becomes a number that tells blocks apart. "***" has none, so two of them are equal. The test
 * appends the definition for `[r]`.
 */
const FORMS = [
  '# 제목 N',
  '제목 N\n---',
  '글 N',
  '  __굵은__ 글 N\n둘째 줄',
  '[링크][r] N',
  '* 하나 N\n* 둘',
  '  - 하나 N\n    - 둘\n  - 셋',
  '1) 하나 N\n2) 둘',
  '> 인용 N',
  '~~~js\ncode N\n~~~',
  '    code N',
  '| a | b |\n|---|---|\n| N |  |',
  '***',
  '<div>N</div>',
  '[dN]: /N',
]

test('random documents with one edit say what the editor showed, and keep their definitions', {
  timeout: 120_000,
}, async () => {
  // The fixed seed makes a failing round repeatable. The products stay below 2^53, so the
  // remainders are exact. An added call would change all documents after it.
  let seed = 1
  const randomBelow = (n: number) => {
    seed = (seed * 48_271) % 2_147_483_647
    return seed % n
  }
  const randomBlock = (n: number) => String(FORMS[randomBelow(FORMS.length)]).replaceAll('N', String(n))
  const definitions = async (text: string) =>
    (await blocks(text)).flatMap(({ type, raw }) => (type === 'definition' ? raw : []))

  for (let round = 0; round < 1000; round++) {
    // Two to six blocks, with one to three line breaks after each. After a single one, neighbours
    // may merge into one block.
    const parts = Array.from(
      { length: 2 + randomBelow(5) },
      (_, n) => randomBlock(n) + '\n'.repeat(1 + randomBelow(3)),
    )
    const source = `${parts.join('')}\n[r]: /r\n`.replaceAll('\n', randomBelow(4) ? '\n' : '\r\n')
    const nodes = load(source)
    // Must be written before the splice, which changes `nodes` in place. The inserted block has
    // the number 9, which no source block has, and loses its `[r]`, which would have no definition
    // when loaded alone.
    const opened = write(nodes)
    // Deletes, replaces or inserts one block.
    nodes.splice(
      randomBelow(nodes.length + 1),
      randomBelow(2),
      ...load(randomBlock(9).replace('[r]', '')).slice(0, randomBelow(3)),
    )
    const edited = write(nodes)

    const stored = await keepUntouched(source, opened, edited)
    const says = (text: string) => write(load(text.replaceAll('\r\n', '\n')))
    // Both sides are loaded and written again, so differences in style do not count, only what the
    // editor would show.
    expect(says(stored), JSON.stringify({ source, edited, stored })).toBe(says(edited))
    // Sorted, because definitions may move to the end. Duplicates still count.
    expect((await definitions(stored)).sort()).toEqual((await definitions(source)).sort())
  }
})

test('paragraphs of links without words stay, which the editor does not show', async () => {
  const source = '[](/a)\n\n* a\n\n**[](/b)** [][c]\n\n[c]: /c\n\nb\n'
  // `opened` is given by hand, since `load` would keep these links. As it has no unseen block,
  // keepUntouched concludes that the editor drops them.
  expect(await keepUntouched(source, '- a\n\nb\n', '- a\n\nnew\n')).toBe(source.replace(/b\n$/, 'new\n'))
  expect(await keepUntouched('a\n\n[](/b)\n\n[c]: /c\n', 'a\n', '')).toBe('\n\n[](/b)\n\n[c]: /c\n')
})

test('keys stay right when their cache has been emptied', () => {
  // More texts than MAX_CACHED_KEYS, so the cache is cleared at least once on the way.
  for (let n = 0; n < 2100; n++) expect(normal(`* ${n}`)).toBe(`- ${n}`)
})
