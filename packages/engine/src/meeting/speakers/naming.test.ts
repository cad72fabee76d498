/*
 * Runs the naming, merging and confirming of speakers against a profile store in a temporary
 * folder. `setUp` builds a meeting with three speakers and one known profile; the tests then check
 * the returned record, what the store has learned, or both. The store changes while the record is
 * left as it was, so a second step that builds on the first takes the first one's result as its
 * record.
 */
import path from 'node:path'
import type { MeetingRecord, NameChoice } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { emptyDetail } from '../meeting-detail'
import { createVoiceProfileStore } from '../voice-profile-store'
import { labelClusters } from './matching'
import { confirmSpeakers, nameSpeaker } from './naming'

/** Speaker 0 was matched to 민준, speaker 1 is unknown, and speaker 2 said too little for an embedding. */
const setUp = () => {
  const filePath = path.join(tempFolder(), 'voices.json')
  const profiles = createVoiceProfileStore({ filePath, embeddingModel: 'model', dim: 2 })
  profiles.load()
  const known = profiles.enrol(
    { newName: '민준' },
    { meetingId: 'earlier', speaker: 0, v: [1, 0], seconds: 9, at: 0 },
  )
  // Speaker 0 has a similarity of 1 to the profile's [1, 0]. Speaker 1 is at a right angle to it,
  // which gives 0.
  const clusters = [[1, 0], [0, 1], null].map((embedding, speaker) => ({
    speaker,
    seconds: 0.1 * (speaker + 1),
    embedding,
  }))
  const segments = clusters.map(({ speaker }) => ({ speaker, start: speaker, end: speaker + 1 }))
  const record = {
    ...emptyDetail('now'),
    segments,
    runs: segments.map((segment) => ({ ...segment, text: '', lang: '' })),
    clusters: labelClusters(clusters, profiles.list()),
  } as MeetingRecord
  const name = (speaker: number, choice: NameChoice, from = record) =>
    nameSpeaker(from, speaker, choice, profiles, 1)
  // Shows each profile as its name followed by `meetingId:speaker` for its samples, so `now:1` is
  // speaker 1 of this meeting.
  const learned = () =>
    profiles
      .list()
      .map(({ name, vectors }) =>
        [name, ...vectors.map((one) => `${one.meetingId}:${one.speaker}`)].join(' '),
      )
  return { profiles, known, record, name, learned }
}

test('naming a speaker teaches the profile, and naming again moves the sample', () => {
  const { profiles, name, learned } = setUp()
  const named = name(1, { newName: ' 서연 ' })
  expect(named.clusters[1]).toMatchObject({
    label: '서연',
    profileId: profiles.list()[1]?.id,
    autoMatched: false,
  })
  expect(learned()).toEqual(['민준 earlier:0', '서연 now:1'])
  expect(name(1, { me: true }, named).clusters[1]?.label).toBe('나')
  // The sample has left 서연, whose profile held no other one and is expected to vanish from the
  // list.
  expect(learned()).toEqual(['민준 earlier:0', '나 now:1'])
})

test('speakers of one profile take the name that it has by now', () => {
  const { profiles, known, name } = setUp()
  // The record was labelled before this rename, so speaker 0 carries the old name until speaker 1
  // is given the same profile.
  profiles.rename(known.id, '민준 팀장')
  expect(name(1, { profileId: known.id }).clusters.map(({ label }) => label)).toEqual([
    '민준 팀장',
    '민준 팀장',
    '화자 3',
  ])
})

test('a speaker without an embedding gets a label and teaches nothing', () => {
  const { known, name, learned } = setUp()
  const choices: NameChoice[] = [{ newName: ' 서연 ' }, { me: true }, { profileId: known.id }]
  // No profile is marked as the person's own here, so `me` yields the label 나 with a null id.
  expect(choices.map((choice) => name(2, choice).clusters[2])).toMatchObject([
    { label: '서연', profileId: null },
    { label: '나', profileId: null },
    { label: '민준', profileId: known.id },
  ])
  expect(learned()).toEqual(['민준 earlier:0'])
})

test.for<[number, NameChoice, string]>([
  [7, { me: true }, 'unknown_speaker'],
  [0, { sameAs: 7 }, 'unknown_speaker'],
  [0, { sameAs: 0 }, 'invalid_same_as'],
  [0, { profileId: 'gone' }, 'unknown_profile'],
  [2, { profileId: 'gone' }, 'unknown_profile'],
])('speaker %d as %j fails with %s', ([speaker, choice, error]) => {
  // The missing profile is tried with speakers 0 and 2 because two paths look it up: enrolment if
  // there is an embedding, and the label-only search if there is none.
  expect(() => setUp().name(speaker, choice)).toThrow(error)
})

test('two speakers become one, in the meeting and in the profiles', () => {
  const { name, learned } = setUp()
  // The inner call runs first and stores speaker 1's voice under 서연. The merge must take that
  // sample back, add 0.1 and 0.2 up to a rounded 0.3 s, and average [1, 0] and [0, 1].
  const merged = name(1, { sameAs: 0 }, name(1, { newName: '서연' }))
  expect([...merged.segments, ...merged.runs].map(({ speaker }) => speaker)).toEqual([0, 0, 2, 0, 0, 2])
  expect(merged.clusters).toMatchObject([
    { speaker: 0, label: '민준', seconds: 0.3, embedding: [0.5, 0.5], autoMatched: false },
    { speaker: 2 },
  ])
  expect(learned()).toEqual(['민준 earlier:0 now:0'])
})

test('confirming teaches the automatic matches, once', () => {
  const { profiles, record, learned } = setUp()
  const confirmed = confirmSpeakers(record, profiles, 1)
  expect(confirmed.clusters.map(({ autoMatched }) => autoMatched)).toEqual([false, undefined, undefined])
  // The first pass cleared `autoMatched`, so this one enrols nothing and the sample keeps the time
  // 1.
  confirmSpeakers(confirmed, profiles, 2)
  expect([learned(), profiles.list()[0]?.vectors[1]?.at]).toEqual([['민준 earlier:0 now:0'], 1])
})

test('a speaker whose profile is gone keeps the label and counts as confirmed', () => {
  const { profiles, known, record, name, learned } = setUp()
  profiles.delete(known.id)
  // Both calls start from the same record, in which speaker 0 still points to the deleted profile.
  for (const changed of [confirmSpeakers(record, profiles, 1), name(1, { sameAs: 0 })])
    expect(changed.clusters[0]).toMatchObject({ label: '민준', profileId: null, autoMatched: false })
  expect(learned()).toEqual([])
})
