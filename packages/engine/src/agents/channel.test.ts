/*
 * Checks the order and the end of a channel, both for reads that wait and for items that are
 * queued.
 */
import { expect, test } from 'vitest'
import { Channel } from './channel'

test('gives what was pushed before the end, and nothing after it', async () => {
  const channel = new Channel<number>()
  // This read waits before anything is pushed, so it takes 1 directly and leaves 2 for the loop.
  const early = channel.next()
  channel.push(1)
  channel.push(2)
  channel.end()
  channel.push(3)
  expect(await early).toEqual({ value: 1, done: false })
  const rest: number[] = []
  for await (const item of channel) rest.push(item)
  expect(rest).toEqual([2])
})

test('the end answers every waiting read', async () => {
  const channel = new Channel<number>()
  const reads = [channel.next(), channel.next()]
  channel.end()
  expect((await Promise.all(reads)).every(({ done }) => done)).toBe(true)
})
