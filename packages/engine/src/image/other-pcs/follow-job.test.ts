import { expect, test, vi } from 'vitest'
import { LeapingClock } from '../../../testing/leaping-clock'
import { GivenUp } from '../flow/given-up'
import type { RemoteNodeCall } from '../run/run-options'
import { followJob } from './follow-job'
import type { PcJobServer, PcJobState } from './pc-job-server'

const HOUR = 60 * 60_000
const PEER = { id: 'desktop', name: '데스크톱', online: true, publicKeyB64: '' }

/**
 * Follows a job while the PC sleeps for an hour. `answers` are those of the cloud afterwards; null is a failed request.
 */
const afterSleep = async (answers: (PcJobState['status'] | null)[], begun = () => {}) => {
  const clock = new LeapingClock()
  const made = { v: 1, job: 'j', ok: true, images: [], costUsd: 0.5 }
  const server = {
    status: async () => {
      const status = answers.length > 1 ? answers.shift() : answers[0]
      if (!status) throw new Error('no line')
      return [{ id: 'j', status, ...(status === 'done' && { resNonce: 'n', resParts: 1 }) }]
    },
    part: async () => new Uint8Array(),
    wire: async () => made,
    onChange: () => () => {},
    cancel: async () => {},
    close: async () => {},
  } as unknown as PcJobServer
  const { signal } = new AbortController()
  const call = { node: { kind: 'generate' }, signal, note: () => {}, begun } as unknown as RemoteNodeCall
  const time = setInterval(() => clock.leap(2000), 1)
  const following = followJob({ server, clock, log: vi.fn() }, { id: 'j', peer: PEER, call })
  clock.leap(HOUR)
  return following.finally(() => clearInterval(time))
}

test('what was made while this PC slept is fetched once its line is back', async () => {
  expect(await afterSleep([null, null, null, 'done'])).toMatchObject({ costUsd: 0.5 })
})

test.each([[['running' as const]], [[null]]])('looks like %j end the wait', async (looks) => {
  await expect(afterSleep(looks)).rejects.toThrow('너무 오래 답하지 않았어요')
})

test.each([
  [['queued', 'declined'], 0],
  [['running', 'failed'], 1],
] as const)('a job that is %j leaves the answer open, after it has begun %i times', async (looks, times) => {
  const begun = vi.fn()
  await expect(afterSleep([...looks], begun)).rejects.toThrow(GivenUp)
  expect(begun).toHaveBeenCalledTimes(times)
})
