import { expect, test } from 'vitest'
import { moveOlderPlaces } from './older-places'

/** Like `Storage`, whose keys are its own properties. */
const storageOf = (stored: Record<string, string>): Storage =>
  Object.create(
    {
      getItem: (key: string) => stored[key] ?? null,
      setItem: (key: string, text: string) => Object.assign(stored, { [key]: text }),
      removeItem: (key: string) => delete stored[key],
    },
    Object.getOwnPropertyDescriptors(stored),
  )

test('what an earlier version left unsent is found where this one looks for it', () => {
  const stored = {
    'pelmoria.draft.0:zun': '"따옴표"로 시작',
    'pelmoria.draft.pc-7:c2': '다른 PC로',
    'pelmoria.kept.pc-7:c2:text': '"새로 쓴 글"',
    'pelmoria.rooms.draft.me r1': '"방에 쓰던 글"',
    'pelmoria.rooms.unsent.me r1': '[{"id":"m1","body":"먼저"}]',
    'pelmoria.kept.0:room me r1:unsent': '[{"id":"m2","body":"나중"}]',
    'pelmoria.kept.0:c2:image-copy': '{"name":"포스터"}',
    'pelmoria.kept.0:c2:video-copy': '{"name":"먼저"}',
    'pelmoria.kept.0:c2:video': '{"name":"나중"}',
    'pelmoria.kept.0:c2:doc-copy': '{"name":"글"}',
    'pelmoria.kept.0:c3:text': '"쓰던 글"',
    'pelmoria.kept.0:c3:text-older': '"쓰던 글을 마저"',
    'pelmoria.kept.0:m1:note': '{"text":"나중"}',
    'pelmoria.kept.0:m1:note-older': '{"text":"먼저"}',
    'pelmoria.rooms.draft.me r2': 'broken',
    'pelmoria.rooms.seen': '{}',
  }
  const moved = {
    'pelmoria.kept.0:zun:text': String.raw`"\"따옴표\"로 시작"`,
    'pelmoria.kept.pc-7:c2:text': String.raw`"새로 쓴 글\n\n다른 PC로"`,
    'pelmoria.kept.0:room me r1:text': '"방에 쓰던 글"',
    'pelmoria.kept.0:room me r1:unsent': '[{"id":"m2","body":"나중"},{"id":"m1","body":"먼저"}]',
    'pelmoria.kept.0:c2:image': '{"name":"포스터"}',
    'pelmoria.kept.0:c2:video-copy': '{"name":"먼저"}', // the next start after the newer one is saved
    'pelmoria.kept.0:c2:video': '{"name":"나중"}',
    'pelmoria.kept.0:c2:doc-copy': '{"name":"글"}',
    'pelmoria.kept.0:c3:text': '"쓰던 글을 마저"',
    'pelmoria.kept.0:m1:note': '{"text":"나중"}',
    'pelmoria.kept.0:m1:note-older': '{"text":"먼저"}',
    'pelmoria.rooms.draft.me r2': 'broken',
    'pelmoria.rooms.seen': '{}',
  }
  moveOlderPlaces(storageOf(stored))
  expect(stored).toEqual(moved)
  moveOlderPlaces(storageOf(stored))
  expect(stored).toEqual(moved)
})
