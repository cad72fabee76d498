/*
 * Fills a small database and checks which writes are stored, kept waiting or refused, and in which
 * order the waiting ones arrive once there is room.
 */
import { expect, test } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { tempDb } from '../../testing/temp-db'
import { DeferredWrites } from './deferred-writes'

const LARGE = 'x'.repeat(100_000)

/** A database that is full except for small rows. */
const setUp = () => {
  const db = tempDb()
  const clock = new FakeClock()
  db.exec('CREATE TABLE notes (name TEXT, body TEXT)')
  // SQLite does not go below the current size, so the file just cannot grow: short rows fit into
  // existing pages, `LARGE` does not.
  db.pragma('max_page_count = 1')
  const writes = new DeferredWrites(db, clock)
  const insert = writes.prepare<[string, string]>('INSERT INTO notes VALUES (?, ?)')
  return {
    writes,
    clock,
    add: (name: string, body = '') => insert.run(name, body),
    names: () => db.prepare('SELECT name FROM notes ORDER BY rowid').pluck().all(),
    makeRoom: () => db.pragma('max_page_count = 1000000'),
  }
}

test('a transaction that does not fit waits as a whole, and nothing overtakes it', async () => {
  const { writes, clock, add, names, makeRoom } = setUp()
  add('fits')
  const result = writes.atomically(() => {
    // Fits by itself, but is rolled back and queued with the rest when `large` fails.
    add('before')
    writes.atomically(() => add('large', LARGE))
    writes.atomically(() => add('after'))
    return 7
  })
  // Would fit, but must queue behind the waiting transaction.
  add('later')
  expect(() => writes.atomicallyNow(() => add('refused'))).toThrow('디스크가 가득')
  await clock.advance(10_000)
  expect([result, names()]).toEqual([7, ['fits']])

  makeRoom()
  await clock.advance(2000)
  expect(names()).toEqual(['fits', 'before', 'large', 'after', 'later'])
})

test('what is refused or fails by itself is never stored, and the stop stores what waits', () => {
  const { writes, add, names, makeRoom } = setUp()
  // Nothing waits yet, so the insert is tried and SQLite's own error comes out.
  expect(() => writes.atomicallyNow(() => add('refused', LARGE))).toThrow('full')
  const failing = () => {
    add('failed', LARGE)
    throw new Error('a fault')
  }
  expect(() => writes.atomically(failing)).toThrow('a fault')
  add('waits', LARGE)
  makeRoom()
  writes.stop()
  expect(names()).toEqual(['waits'])
})
