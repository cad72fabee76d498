import { expect, test } from 'vitest'
import { drafts } from './drafts'

test('the beginning of a message stands below what is unsent, in place of one that was left as it is', () => {
  const press = (words: string) => {
    drafts.prefill('key', words)
    return drafts.get('key')
  }
  expect([press('민지에게: '), press('준호에게: ')]).toEqual(['민지에게: ', '준호에게: '])
  drafts.set('key', '준호에게: 상자를 세어 줘')
  const both = '준호에게: 상자를 세어 줘\n\n민지에게: '
  expect([press('준호에게: '), press('가은에게: '), press('민지에게: '), press('민지에게: ')]).toEqual([
    '준호에게: 상자를 세어 줘',
    '준호에게: 상자를 세어 줘\n\n가은에게: ',
    both,
    both,
  ])
})
