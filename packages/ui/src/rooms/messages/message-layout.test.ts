/*
 * Checks `layOut` by drawing its result as a short string, so that a whole conversation fits in
 * one table row. Each case gives only the fields that differ from a plain text by `ann` at noon on
 * 10 March 2026. `drawn` adds the rest and uses the place in the list as the id, which is why
 * `replyTo: '0'` points to the first message.
 */
import type { RoomMessageView } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { layOut } from './message-layout'

type Changes = Partial<RoomMessageView>

const at = (time: string, day = 10): Changes => ({ createdAt: `2026-03-${day}T${time}` })
const BEN = { author: { userId: 'ben', name: '벤' } }
/**
 * The caller is `ann`, the default author, so `FILES` counts as posted by the caller unless a case
 * changes its author.
 */
const ANSWER: Changes = { kind: 'ai', author: null, meta: { callerUserId: 'ann' } }
const file = (name: string) => [{ name, size: 1, type: '', key: '' }]
const FILES: Changes = { body: 'AI가 만든 파일', replyTo: '0', files: file('a.pdf') }

/** Each message by its place: "|" a day line, "+" continues a group, "." ends one, "(n)" has the files of n. */
const drawn = (changes: Changes[]) =>
  layOut(
    changes.map((change, place) => ({
      id: String(place),
      roomId: 'room',
      kind: 'text',
      author: { userId: 'ann', name: '앤' },
      body: '글',
      createdAt: '2026-03-10T12:00:00',
      meta: {},
      approval: null,
      document: null,
      ...change,
    })),
  )
    .map(
      ({ message, newDay, follows, lastOfGroup, aiFiles }) =>
        `${newDay ? '|' : ''}${follows ? '+' : ''}${message.id}${aiFiles ? `(${aiFiles.id})` : ''}${lastOfGroup ? '.' : ''}`,
    )
    .join(' ')

// The first case fixes the limit: 12:04:59 is 299 seconds after 12:00:00 and continues the group,
// while 12:09:59 is exactly 300 seconds after its neighbour and starts a new one. The gap is
// measured from the previous message, not from the start of the group.
test.each<[string, Changes[], string]>([
  ['under five minutes', [{}, at('12:04:59'), at('12:09:59')], '|0 +1. 2.'],
  ['midnight', [at('23:59'), at('00:01', 11)], '|0. |1.'],
  ['another kind or author', [{}, { kind: 'document' }, {}, BEN], '|0. 1. 2. 3.'],
  ['files under their answer', [ANSWER, {}, FILES, {}], '|0(2). 1 3.'],
  ['only the first files message', [ANSWER, FILES, FILES], '|0(1). 2.'],
  ['files of someone who did not call', [ANSWER, { ...FILES, ...BEN }], '|0. 1.'],
  ['a kind of file that no AI attaches', [ANSWER, { ...FILES, files: file('a.exe') }], '|0. 1.'],
  ['neither files nor a note', [ANSWER, { ...FILES, files: undefined }], '|0. 1.'],
])('%s', (_, messages, expected) => {
  expect(drawn(messages)).toBe(expected)
})
