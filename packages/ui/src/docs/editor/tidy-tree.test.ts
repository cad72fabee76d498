import type { Root } from 'mdast'
import { expect, test } from 'vitest'
import { markdown } from '../save/blocks'
import { tidyTree } from './tidy-tree'

const text = (value: string) => ({ type: 'text' as const, value })

test('a line break stays one, or parts the words around it, but none ends a text, nor does a blank begin a line', () => {
  const lineBreak = { type: 'break' as const }
  const lines = [text(' 봄 행사'), lineBreak, text('안내'), lineBreak, text(' ')]
  const written = (depth: 1 | 3, children = lines) =>
    markdown.stringify(tidyTree<Root>({ type: 'root', children: [{ type: 'heading', depth, children }] }))
  expect(written(3)).toBe('### 봄 행사 안내\n')
  expect(written(3, [lineBreak, text('안내')])).toBe('### 안내\n')
  expect(written(1)).toBe('봄 행사\\\n안내\n==\n')
})

test('a bold blank between two words leaves no asterisks', () => {
  const paragraph = (...children: Root['children']) =>
    ({ type: 'paragraph', children }) as Root['children'][0]
  const tree: Root = {
    type: 'root',
    children: [
      paragraph(text('가'), { type: 'strong', children: [text('')] }, text(' 나'), {
        type: 'strong',
        children: [],
      }),
      paragraph(),
    ],
  }
  expect(markdown.stringify(tidyTree(tree))).toBe('가 나\n')
})

test('a web address that was typed or pasted as text is stored as one', () => {
  const value = '출처: https://example.com/a_b 참고'
  const marked = 'https://example.com/?a=1&b=2'
  const written = markdown.stringify({
    type: 'root',
    children: [{ type: 'paragraph', children: [text(`${value} ${marked}`)] }],
  })
  expect(written).toContain(value)
  expect(JSON.stringify(markdown.parse(written))).toContain(`"url":"${marked}"`)
  // Formatted text right behind a web address does not become part of the link.
  const bold = { type: 'strong' as const, children: [text('본관')] }
  const children = [text('https://example.com'), bold]
  const again = markdown.stringify({ type: 'root', children: [{ type: 'paragraph', children }] })
  expect(markdown.parse(again).children).toMatchObject([
    { children: [{ type: 'link', url: 'https://example.com' }, bold] },
  ])
})
