/*
 * Runs collectJob against a job file in a temporary folder and a stub video model whose poll
 * answer each test chooses. The helper saves the job first, then starts the collection without
 * awaiting it, so a test can still abort it midway. What counts afterwards is the state on disk,
 * the booked prices and which model calls were made.
 */
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { readManifest } from '../cache/read-manifest'
import type { ModelAdapter, VideoPoll } from '../flow/model-adapter'
import type { SpentUsd } from '../flow/spent-usd'
import { collectJob } from './collect-job'
import { readJob, type VideoJob, writeJob } from './video-job'

const KEY = 'd'.repeat(40)
const MP4 = Buffer.from('AAAAGGZ0eXBtcDQyAAAAAG1wNDJtcDQx', 'base64')

const collect = (poll: () => Promise<VideoPoll>) => {
  const cwd = tempFolder()
  const job: VideoJob = {
    ...{ v: 1, key: KEY, model: 'm/v', job: '{}', submittedAt: Date.now(), graph: 'g', nodeId: 'n' },
    ...{ runId: 'r', sessionKey: null, by: 'ai', estimateUsd: 2 },
  }
  writeJob(cwd, job)
  const stop = new AbortController()
  const booked: SpentUsd[] = []
  const video = {
    modes: [],
    priceSource: '',
    // The 2 dollars booked below cannot come from this 0; they match the estimateUsd saved with
    // the job.
    estimate: () => 0,
    submit: vi.fn(),
    poll: vi.fn(poll),
    cancel: vi.fn(),
  }
  const done = collectJob({
    ...{ cwd, job, pollMs: 1 },
    model: { id: 'm/v', video } as unknown as ModelAdapter,
    ctx: { key: 'the-key', fetch: async () => new Response(), signal: stop.signal },
    now: () => Date.now(),
    book: (spent) => booked.push(spent),
  })
  return { cwd, done, stop, booked, video }
}

test('the clip of a saved job is where the next run looks for it', async () => {
  // The declared audio type is deliberately at odds with the bytes: the manifest must show
  // video/mp4.
  const { cwd, done, booked, video } = collect(async () => ({
    state: 'done',
    videos: [{ mediaType: 'audio/mpeg', data: MP4 }],
  }))
  await done
  expect(await readManifest(cwd, KEY)).toMatchObject([{ type: 'video', mediaType: 'video/mp4' }])
  expect(booked).toEqual([{ runId: 'r', nodeId: 'n', usd: 2 }])
  expect(readJob(cwd, KEY)).toBeNull()
  expect(video.submit).not.toHaveBeenCalled()
})

test('a stopped collection leaves the job alone', async () => {
  const { cwd, done, stop, video } = collect(async () => ({ state: 'running' }))
  // Aborting before the first poll would prove less, since joinVideoJob rejects an already aborted
  // signal without waiting at all.
  await vi.waitFor(() => expect(video.poll).toHaveBeenCalled())
  stop.abort()
  await expect(done).rejects.toThrow('cancelled')
  expect(readJob(cwd, KEY)).not.toBeNull()
  // With pollMs at 1, the 20 ms pause leaves room for many more polls if the loop had survived the
  // abort.
  const polls = video.poll.mock.calls.length
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(video.poll).toHaveBeenCalledTimes(polls)
  expect(video.cancel).not.toHaveBeenCalled()
})
