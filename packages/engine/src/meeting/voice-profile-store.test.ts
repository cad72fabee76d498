/*
 * Tests the profile store on a real file in a temporary folder, with a clock that always shows 7.
 * setUp() loads a store from a file that does not exist yet, so each test starts without profiles.
 * shown() reduces the state to one text per profile: the name, a star for the person's own, and
 * the number of samples.
 */
import { mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../testing/temp-db'
import { createVoiceProfileStore } from './voice-profile-store'

const sample = (meetingId: string, at = 0) => ({ meetingId, speaker: 2, v: [1, 0], seconds: 5, at })

const setUp = () => {
  const filePath = path.join(tempFolder(), 'voice-profiles.json')
  // Opens a further store on the same file; it knows nothing of the profiles until its own load().
  const open = (embeddingModel = 'one') =>
    createVoiceProfileStore({ filePath, embeddingModel, dim: 2, now: () => 7 })
  const store = open()
  store.load()
  const shown = (of = store) =>
    of.summaries().map(({ name, isMe, samples }) => `${name}${isMe ? '*' : ''} ${samples}`)
  return { filePath, open, store, shown }
}

test('naming a speaker again moves its sample; an emptied profile goes unless it is me', () => {
  const { store, shown, filePath } = setUp()
  // The sample of m1 moves from A to the own profile and then to Bo. A disappears when emptied,
  // while the own profile stays with 0 samples. ' bO ' finds Bo, because names are compared
  // trimmed and in lower case.
  store.enrol({ newName: 'A' }, sample('m1'))
  store.enrol({ me: true }, sample('m1'))
  store.enrol({ newName: 'Bo' }, sample('m1'))
  store.enrol({ newName: ' bO ' }, sample('m2'))
  expect(shown()).toEqual(['나* 0', 'Bo 2'])
  expect(statSync(filePath).mode & 0o777).toBe(0o600)
})

test('a profile keeps its last thirty samples, also when two are merged', () => {
  const { store, shown } = setUp()
  const me = store.enrol({ me: true }, sample('mine', 50))
  // Fills A with the times 0 to 29. The sample at 99 is then the thirty-first and pushes out m0.
  for (let n = 0; n < 30; n++) store.enrol({ newName: 'A' }, sample(`m${n}`, n))
  const { id, vectors } = store.enrol({ newName: 'A' }, sample('last', 99))
  expect(vectors[0]?.meetingId).toBe('m1')
  store.merge(id, id)
  // A's 30 samples and the one at 50 make 31. Sorted by time, 50 lands just before 99, and the
  // oldest is cut. A also takes over the mark of the own profile.
  expect(store.merge(id, me.id).vectors.slice(-2)).toMatchObject([{ at: 50 }, { at: 99 }])
  expect(shown()).toEqual(['A* 30'])
  store.setMe(null)
  store.rename(id, ' B ')
  expect(shown()).toEqual(['B 30'])
})

test('a refused or unwritten change leaves the profiles as they were', () => {
  const { store, shown, filePath } = setUp()
  const { id } = store.enrol({ newName: 'A' }, sample('m1'))
  expect(() => store.enrol({ newName: 'x'.repeat(41) }, sample('m1'))).toThrow('invalid_profile_name')
  expect(() => store.enrol({ profileId: 'none' }, sample('m1'))).toThrow('unknown_profile')
  expect(() => store.enrol({ me: true }, { ...sample('m1'), v: [1, Number.NaN] })).toThrow(
    'invalid_embedding',
  )
  // A folder in the file's place makes the write fail. The deletion had touched only a copy, so A
  // is still shown.
  rmSync(filePath)
  mkdirSync(filePath)
  expect(() => store.delete(id)).toThrow()
  expect(shown()).toEqual(['A 1'])
})

test('another model forgets the samples but not the names; a broken file is set aside', () => {
  const { store, open, shown, filePath } = setUp()
  store.enrol({ me: true }, sample('m1'))
  const next = open('two')
  expect([next.load(), shown(next)]).toEqual([{ notice: { kind: 'model-changed' } }, ['나* 0']])
  // Version 2 does not pass the check. The file is renamed with the clock's 7 in its name, and
  // load() writes no new one, so the folder holds just the renamed file.
  writeFileSync(filePath, JSON.stringify({ version: 2, embeddingModel: 'one', dim: 2, profiles: [] }))
  expect(open().load().notice?.kind).toBe('profiles-reset')
  expect(readdirSync(path.dirname(filePath))).toEqual(['voice-profiles.broken-7.json'])
})
