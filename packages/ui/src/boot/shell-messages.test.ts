import { expect, test } from 'vitest'
import { readNoticeTarget, readSlideGo } from './shell-messages'

const place = { sessionKey: 's1', deck: 'intro', index: -1, step: 0 }

test.each([
  [place, place],
  [
    { ...place, end: true, more: 1 },
    { ...place, end: true },
  ],
  [{ ...place, end: false, name: 1 }, place],
  [
    { ...place, name: '01.html' },
    { ...place, name: '01.html' },
  ],
  [{ ...place, index: -2 }, null],
  [{ ...place, index: 1.5 }, null],
  [{ ...place, step: -1 }, null],
  [{ ...place, sessionKey: 1 }, null],
  [null, null],
])('the slide position %j reads as %j', (value, read) => {
  expect(readSlideGo(value)).toStrictEqual(read)
})

test.each([
  [{ kind: 'zun', extra: 1 }, { kind: 'zun' }],
  [{ kind: 'app' }, { kind: 'app' }],
  [
    { kind: 'room', roomId: 'r1' },
    { kind: 'room', roomId: 'r1' },
  ],
  [{ kind: 'room' }, null],
  [
    { kind: 'session', key: 's1', projectId: null },
    { kind: 'session', key: 's1', projectId: null },
  ],
  [{ kind: 'session', key: 's1' }, null],
  [{ kind: 'other' }, null],
  ['zun', null],
])('the notice target %j reads as %j', (value, read) => {
  expect(readNoticeTarget(value)).toStrictEqual(read)
})
