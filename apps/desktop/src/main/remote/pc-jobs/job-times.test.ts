// Jobs between PCs when the connection is lost, the time runs out or the person stops them.
import { expect, test, vi } from 'vitest'
import { generatingPcs } from '../../../../test/support/generating-pcs'

const MINUTE = 60_000

/** The desktop generates pictures without asking. Its provider answers only after `release`. */
const busyDesktop = async () => {
  const pcs = await generatingPcs()
  const { desktop, until } = pcs
  await desktop.call('image.setSettings', { remote: { autoUsd: 1 } })
  let release = () => {}
  // The executor runs at once, so `release` is already the real resolver when it is returned
  // below.
  desktop.providers.switches.hold = new Promise<void>((resolve) => {
    release = resolve
  })
  const { requests } = desktop.providers
  /** Waits until the provider has been called this many times. */
  const untilCalled = (times: number) => until(() => requests.length >= times)
  return { ...pcs, release, requests, untilCalled }
}

test('a line that drops for a moment loses neither the job nor its result', async () => {
  const { cloud, laptop, start, untilCalled, release } = await busyDesktop()
  const run = await start()
  await untilCalled(1)
  // The desktop now counts as switched off, which must not end a job that it has already claimed.
  cloud.pcJobs.off.push('데스크톱')
  // Twelve calls get lost: eight status polls, one result, one upload of a part and two downloads.
  // Both PCs have to repeat theirs for the job to end well.
  const statusPolls = Array<string>(8).fill('pc_job_status')
  for (const lost of [...statusPolls, 'pc_job_result', 'pc_job_put', 'pc_job_part', 'pc_job_part'])
    cloud.traffic.next(lost, { cut: 'before' })
  // Half an hour stays below the limit for a claimed job, which the next test finds between 44 and
  // 46 minutes.
  laptop.clock.leap(30 * MINUTE)
  release()
  expect(await run.ended()).toMatchObject({ state: 'done', costUsd: 0.017 })
})

test('nobody waits for ever', async () => {
  const { cloud, desktop, laptop, start, untilCalled, until } = await busyDesktop()
  const late = await start()
  await untilCalled(1)
  laptop.clock.leap(44 * MINUTE)
  expect(await late.note()).toBe('‘데스크톱’에서 만드는 중')
  // 44 + 2 = 46 minutes, which is past the limit for a job that the other PC has claimed but not
  // finished.
  laptop.clock.leap(2 * MINUTE)
  expect(await late.ended()).toMatchObject({ error: '‘데스크톱’이 너무 오래 답하지 않았어요' })

  // With its engine stopped, the desktop cannot claim the next job, so the shorter limit for
  // unclaimed jobs applies.
  await desktop.engine.stop()
  const unclaimed = await start()
  const countStatusPolls = () => cloud.traffic.received('pc_job_status').length
  await until(unclaimed.note)
  const before = countStatusPolls()
  laptop.clock.leap(24 * MINUTE)
  // Two further polls prove that the laptop has looked again since the leap, so the note read next
  // is not a stale one.
  await until(() => countStatusPolls() > before + 1)
  expect(await unclaimed.note()).toBe('‘데스크톱’에 보냈어요') // it still counts as online
  // 24 + 2 = 26 minutes end an unclaimed job whose receiver still counts as online. Below, a
  // minute and a half is enough once the receiver is known to be off.
  laptop.clock.leap(2 * MINUTE)
  expect(await unclaimed.ended()).toMatchObject({ error: expect.stringMatching('‘데스크톱’이 꺼져 있거나') })

  cloud.pcJobs.off.push('데스크톱')
  await laptop.host.setEnabled(false) // this makes it load its list of PCs again
  const toNobody = await start()
  await until(toNobody.note)
  laptop.clock.leap(1.5 * MINUTE)
  expect(await toNobody.ended()).toMatchObject({ error: expect.stringMatching('‘데스크톱’이 꺼져 있거나') })
})

test('what running jobs may cost counts, and a question goes when its sender gives up', async () => {
  const { desktop, start, untilCalled, question, requests, until } = await busyDesktop()
  await desktop.call('image.setSettings', { remote: { autoUsd: 0.04 } })
  await start({ params: { prompt: '1', quality: 'low' } })
  await start({ params: { prompt: '2', quality: 'low' } })
  await untilCalled(2)
  // This job costs as much as each of the first two, which ran without a question. It raises one
  // only because the cost of the running jobs is added to its own.
  const third = await start({ params: { prompt: '3', quality: 'low' } })
  const { id } = await question()
  await third.cancel()
  expect(await third.ended()).toMatchObject({ state: 'cancelled' })
  // The cancellation reaches the desktop through the cloud, so its question disappears some time
  // after the sender's run has ended.
  await until(() =>
    desktop.events.some((event) => event.type === 'approval.decided' && event.approval.id === id),
  )
  expect(requests).toHaveLength(2)
})

test('three jobs run at once, the next when one has ended, and a quit tells the senders', async () => {
  const { cloud, desktop, start, untilCalled, release, requests } = await busyDesktop()
  const runs = []
  for (const prompt of ['1', '2', '3', '4']) runs.push(await start({ params: { prompt, quality: 'low' } }))
  await untilCalled(3)
  const waiting = () => cloud.pcJobs.rows.filter(({ status }) => status === 'queued').length
  expect([requests.length, waiting()]).toEqual([3, 1])
  release()
  // This runs before anything that waited for the old promise can go on. The first three jobs
  // therefore finish, while the fourth gets a promise that never resolves and is still running
  // when the engine stops.
  desktop.providers.switches.hold = new Promise(() => {})
  await vi.waitFor(() => expect(requests).toHaveLength(4)) // at once, without waiting for the next tick

  await desktop.engine.stop()
  const ends = await Promise.all(runs.map(async ({ ended }) => (await ended())?.error))
  // The three finished jobs have no error and are filtered out, which leaves the message for the
  // fourth.
  expect(ends.filter(Boolean)).toEqual(['데스크톱: cancelled'])
})
