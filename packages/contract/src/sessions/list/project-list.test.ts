import { expect, test } from 'vitest'
import type { ListedSession } from './listed-session'
import { neededForList, projectList } from './project-list'

/** A seeded random generator: the same numbers in every run. */
const randomFrom = (seed: number) => () => {
  seed = (seed * 16807) % 2147483647
  return seed / 2147483647
}

/** Conversations of every kind with random handoffs and threads. Every third may be a thread. */
const conversations = (random: () => number): ListedSession[] => {
  const count = Math.floor(random() * 60)
  const coordinator = () => `c${Math.floor((random() * count) / 3) * 3 + 1}`
  return Array.from({ length: count }, (_, i) => ({
    key: `c${i}`,
    updatedAt: Math.floor(random() * 1000),
    phase: random() < 0.05 ? 'running' : 'idle',
    asking: random() < 0.03 ? 1 : 0,
    lastTurnFailed: random() < 0.05,
    archivedAt: random() < 0.3 ? 900 : null,
    // Always to a later one, since agents cannot hand over in a circle.
    ...(random() < 0.3 && i + 1 < count && { handoff: { state: 'done', to: `c${i + 1}` } }),
    ...(i % 3 === 0 && { threadOf: { key: coordinator(), state: random() < 0.8 ? 'done' : 'failed' } }),
  }))
}

test('the conversations that a list needs draw the same list as all of them', () => {
  const random = randomFrom(7)
  for (let round = 0; round < 300; round++) {
    const all = conversations(random)
    const range = { limit: [5, 20][round % 2], current: random() < 0.7 ? `c${round % 60}` : undefined }
    const { needed, ...leftOut } = neededForList(all, range)
    const [whole, part] = [all, needed].map((sessions) => projectList(sessions, range))
    expect(part?.rows).toEqual(whole?.rows)
    expect(part?.currentTop).toBe(whole?.currentTop)
    for (const { key } of whole?.rows ?? []) expect(part?.earlier.get(key)).toEqual(whole?.earlier.get(key))
    expect(leftOut).toEqual({ hidden: whole?.hidden, archived: whole?.archived })
    expect([part?.hidden, part?.archived]).toEqual([0, 0])
  }
})
