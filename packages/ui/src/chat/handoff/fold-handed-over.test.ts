import type { ChatMessage, MessageMeta } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { foldHandedOver } from './fold-handed-over'

const message = (role: ChatMessage['role'], text: string, meta?: MessageMeta): ChatMessage => ({
  id: text,
  role,
  text,
  ts: 0,
  ...(meta && { meta }),
})
const asked = message('user', 'asked', { kind: 'handoff' })
const notes = [message('assistant', '읽었어요'), message('assistant', '## 목표')]
const done = message('system', 'done', { kind: 'handoff', handoff: { key: 'next', title: '다음' } })
const after = message('user', 'after')

test('a handoff that went well is one thing, whose note is all that the agent wrote for it', () => {
  const folded = { kind: 'handed-over', id: 'asked', done, note: '읽었어요\n\n## 목표' }
  expect(foldHandedOver([after, asked, ...notes, done, after])).toEqual([after, folded, after])
})

test.each<[string, ChatMessage[]]>([
  ['under way', [asked, ...notes]],
  ['that failed', [asked, ...notes, message('system', 'failed', { kind: 'handoff' }), after]],
  ['in which something else was said', [asked, ...notes, message('system', 'switch'), done]],
  ['as the new conversation tells it', [done, { ...asked, meta: done.meta }, ...notes, after]],
])('a handoff %s stays as it is', (_, messages) => {
  expect(foldHandedOver(messages)).toEqual(messages)
})
