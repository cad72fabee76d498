/*
 * Plays a list of server answers to the change stream and compares the whole sequence of events.
 * `play` replaces the network, the clock and the random numbers, and records refreshes, waits,
 * resyncs and changes in one array, so their order is tested too. When the answers run out, a 426
 * ends the loop and resolves the promise.
 */
import { expect, test } from 'vitest'
import { type ChangeStreamOptions, openChangeStream } from './change-stream'

const READY = 'event: ready\ndata: {}\n\n'

/** A status, the body of a 200, or a server that stops answering: at once, or after "ready". */
type Answer = number | string | { hangs: 'at once' | 'later' }

/** Serves the answers in their order, then 426. Resolves with all events. */
const play = (answers: Answer[], options: Partial<ChangeStreamOptions> = {}) =>
  new Promise<unknown[]>((resolve) => {
    const seen: unknown[] = []
    openChangeStream({
      url: 'https://api.test/v1/changes',
      token: async () => 'token',
      refresh: async () => {
        seen.push('refresh')
        return 'fresh'
      },
      signedIn: () => true,
      // With 0.5 a back-off is three quarters of its base, so 1000 gives 750, and the wait after a
      // live stream is half the window, so 5000 gives 2500.
      random: () => 0.5,
      sleep: async (ms) => void seen.push(ms),
      fetch: async (_, init) => {
        const answer = answers.shift() ?? 426
        if (typeof answer === 'number') return new Response('refused', { status: answer })
        if (typeof answer === 'string') return new Response(answer)
        if (answer.hangs === 'later') {
          return new Response(new ReadableStream({ start: (body) => body.enqueue(Buffer.from(READY)) }))
        }
        // This fetch settles only when the idle timer aborts the signal.
        return new Promise((_, reject) => init?.signal?.addEventListener('abort', reject))
      },
      onResync: () => seen.push('resync'),
      onChange: (change) => seen.push(change),
      onEnd: (reason) => resolve([...seen, reason]),
      ...options,
    })
  })

test('the waits double up to a minute, and begin anew after a live stream', async () => {
  // The seventh base would be 64,000 and is cut to 60,000, which gives 45,000 from there on.
  const waits = [750, 1500, 3000, 6000, 12_000, 24_000, 45_000, 45_000]
  expect(await play([...waits.map(() => 500), READY, ': never live\n'])).toEqual([
    ...waits,
    'resync',
    2500,
    750,
    'update_required',
  ])
})

test('changes arrive, damaged ones are skipped, and the server sets the reconnect window within bounds', async () => {
  // Only the first is delivered, with null for a room_id that is no string. The second lacks `op`,
  // and the third is not valid JSON.
  const changes = ['{"t":"messages","op":"INSERT","room_id":7}', '{"t":"messages"}', '{'].map(
    (data) => `event: change\ndata: ${data}\n\n`,
  )
  // A retry of 250 is raised to 500 and one of 90,000 cut to 60,000. Half of each is waited.
  expect(
    await play([`retry: 250\n${READY}${changes.join('')}`, `retry: 90000\n${READY}event: resync\ndata:\n\n`]),
  ).toEqual([
    ...['resync', { t: 'messages', op: 'INSERT', room_id: null }, 250],
    ...['resync', 'resync', 30_000, 'update_required'],
  ])
})

test('a 401 is tried once more with a fresh token, and ends the loop only when nobody is signed in', async () => {
  // The first two 401s use up one attempt, since the refreshed token is refused too. The third is
  // followed by a live stream.
  expect(await play([401, 401, 401, READY])).toEqual([
    'refresh',
    750,
    'refresh',
    'resync',
    2500,
    'update_required',
  ])
  expect(await play([401, 401], { signedIn: () => false })).toEqual(['refresh', 'signed_out'])
  expect(await play([], { token: async () => null, signedIn: () => false })).toEqual(['signed_out'])
})

test('a silent server fails the attempt, also before its first byte', async () => {
  // "ready" resets the failures, so the second wait is 750 again and not 1500.
  const seen = await play([{ hangs: 'at once' }, { hangs: 'later' }], { idleMs: 200 })
  expect(seen).toEqual([750, 'resync', 750, 'update_required'])
})
