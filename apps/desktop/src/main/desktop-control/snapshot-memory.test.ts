/*
 * Checks how the memory merges a repeated snapshot and which one it drops when full.
 */
import { expect, test } from 'vitest'
import { SNAPSHOTS_KEPT, SnapshotMemory } from './snapshot-memory'

test('a snapshot that is seen again gains elements, and still goes first', () => {
  const memory = new SnapshotMemory()
  const app = { key: 'app:a', label: 'a' }
  memory.remember('0', app, { match: { ref_id: '@0:e1', name: 'one' } })
  for (let id = 1; id < SNAPSHOTS_KEPT; id++) memory.remember(`${id}`, app, {})
  memory.remember('0', app, { matches: [{ ref_id: '@0:e2', name: 'two' }] })
  expect(['@0:e1', '@0:e2'].map((ref) => memory.find(ref)?.element?.name)).toEqual(['one', 'two'])

  // Ids 0 to 1999 already fill the memory, so this one evicts 0: setting an existing Map key again
  // keeps its old place.
  memory.remember('last', app, {})
  expect(['@0:e1', '@1:e1'].map((ref) => memory.find(ref)?.target)).toEqual([undefined, app])
})
