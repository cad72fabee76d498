import type { Root } from 'mdast'
import { expect, test } from 'vitest'
import { markdown } from '../save/blocks'
import { tidyTree } from './tidy-tree'

test('a bold blank between two words leaves no asterisks', () => {
  const text = (value: string) => ({ type: 'text' as const, value })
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
