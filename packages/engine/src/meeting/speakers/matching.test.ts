/*
 * Checks the vector arithmetic and the labelling built on it, with vectors small enough to work
 * out by hand.
 */
import { expect, test } from 'vitest'
import { labelClusters } from './matching'
import { cosine, meanEmbedding } from './vectors'

const voice = (id: string, ...vectors: number[][]) => ({
  id,
  name: `${id} 님`,
  vectors: vectors.map((v) => ({ v })),
})

test('vectors count by their direction alone', () => {
  // The units are [1, 0], [0, 1], [0, 0] and [0]. The zero vectors still count in the divisor, so
  // both values are 1 / 4.
  expect(meanEmbedding([[3, 0], [0, 0.5], [0, 0], [0]])).toEqual([0.25, 0.25])
  expect([meanEmbedding([]), cosine([], []), cosine([1], [1, 0]), cosine([0], [1])]).toEqual([[], 0, 0, 0])
})

test('a speaker gets the first of the closest profiles, from a similarity of 0.5 on', () => {
  // Against [1, 0, 0, 0] the first scores 1 / √4 = 0.5 and just matches; the second falls slightly
  // below.
  const embeddings = [[1, 1, 1, 1], [0.9999, 1, 1, 1], [5, 0, 0, 0], [0, -1, 0, 0], null]
  const clusters = embeddings.map((embedding, speaker) => ({ speaker, seconds: 5, embedding }))
  // `a` and `b` tie because they point the same way, and the earlier one wins.
  const profiles = [
    voice('empty'),
    voice('a', [1, 0, 0, 0]),
    voice('b', [2, 0, 0, 0]),
    { ...voice('me', [0, -1, 0, 0]), isMe: true },
  ]
  expect(
    labelClusters(clusters, profiles).map(({ profileId, label, autoMatched }) => [
      profileId,
      label,
      autoMatched,
    ]),
  ).toEqual([
    ['a', 'a 님', true],
    [null, '화자 2', undefined],
    ['a', 'a 님', true],
    ['me', '나', true],
    [null, '화자 5', undefined],
  ])
})
