/*
 * Tests when the cloud connection is held open and who hears of its changes. `open` injects a fake
 * stream that only records its options, through which a test can play the server, and an account
 * whose sign-in and room count can be changed midway. Time is faked, so `openAfter` lets pending
 * promises finish, moves the clock, and lets them finish again before it reads the state.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChangeStreamOptions } from './change-stream'
import { cloudChanges } from './cloud-changes'

const MINUTE = 60_000

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Waits by microtasks only. During a turn of the event loop, leftovers of other test files could set a timer, which
 * would be counted here.
 */
const settle = async () => {
  // Each await lets queued microtasks run once, and twenty are enough for the chains of promises
  // here.
  for (let step = 0; step < 20; step++) await null
}

const open = () => {
  const account = { signedIn: true, rooms: 0 }
  const streams: ChangeStreamOptions[] = []
  const changes = cloudChanges({
    url: '',
    token: async () => 'token',
    refresh: async () => null,
    signedIn: () => account.signedIn,
    roomCount: async () => account.rooms,
    open: (options) => {
      streams.push(options)
      return { stop: () => {} }
    },
  })
  const openAfter = async (ms: number) => {
    await settle()
    vi.advanceTimersByTime(ms)
    await settle()
    return changes.open
  }
  return { account, streams, changes, openAfter }
}

test('the stream lingers for a minute after the focus has gone, and closes at once at a sign-out', async () => {
  const { account, streams, changes, openAfter } = open()
  changes.screen(true)
  changes.screen(false)
  expect(await openAfter(MINUTE - 1)).toBe(true)
  // Regaining the focus cancels the pending close, so the same stream goes on and no second one is
  // opened.
  changes.screen(true)
  expect([await openAfter(MINUTE), streams.length]).toEqual([true, 1])
  changes.screen(false)
  expect(await openAfter(MINUTE)).toBe(false)

  // A job timer and a room count are now pending. The sign-out must clear the timer and ignore the
  // count's late answer.
  changes.jobsActive()
  changes.refresh()
  account.signedIn = false
  changes.refresh()
  expect([await openAfter(0), vi.getTimerCount()]).toEqual([false, 0])
})

test('a job keeps it wanted for ten minutes', async () => {
  const { changes, openAfter } = open()
  changes.jobsActive()
  // The job counts as recent for ten minutes and 1 ms, and the lingering minute starts after that.
  // So the stream is still open at eleven minutes and closes 1 ms later.
  expect([await openAfter(11 * MINUTE), await openAfter(1)]).toEqual([true, false])
})

test('rooms are counted every five minutes, and need the stream only without their live channel', async () => {
  const { account, changes, openAfter } = open()
  changes.refresh()
  changes.refresh()
  // The second refresh outdates the first count, so only one of them sets the timer for the next
  // count.
  expect([await openAfter(0), vi.getTimerCount()]).toEqual([false, 1])
  account.rooms = 2
  expect(await openAfter(5 * MINUTE)).toBe(true)
  changes.roomsLive(true)
  expect(await openAfter(MINUTE)).toBe(false)
  changes.roomsLive(false)
  // The room count of 2 is still known, so the stream reopens at once, without waiting for the new
  // count.
  expect(changes.open).toBe(true)
  changes.stop()
  expect([await openAfter(0), vi.getTimerCount()]).toEqual([false, 0])
})

// "other" is no known table and reaches nobody. A resync names no room, hence the null. With live
// rooms only the job listeners are called: once for pc_jobs and once for the resync.
test.each([
  [false, ['documents r', 'jobs', 'ai_requests null', 'messages null', 'jobs']],
  [true, ['jobs', 'jobs']],
])('with live rooms %s the subscribers hear %j', (live, expected) => {
  const { streams, changes } = open()
  const heard: string[] = []
  changes.onRooms((table, roomId) => heard.push(`${table} ${roomId}`))
  changes.onJobs(() => heard.push('jobs'))
  changes.roomsLive(live)
  changes.screen(true)
  for (const t of ['documents', 'pc_jobs', 'other']) streams[0]?.onChange({ t, op: 'UPDATE', room_id: 'r' })
  streams[0]?.onResync()
  expect(heard).toEqual(expected)

  // The window still has the focus, but an ended stream is dropped and not reopened right away.
  streams[0]?.onEnd?.('update_required')
  expect(changes.open).toBe(false)
})
