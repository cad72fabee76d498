import { readdirSync } from 'node:fs'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import type { ModelAdapter, VideoPoll, VideoRequest } from '../flow/model-adapter'
import type { SpentUsd } from '../flow/spent-usd'
import { GRAPH_COPY } from '../graph-files/texts'
import { fileIndex } from '../jobs/job-index'
import { JOB_COPY } from '../jobs/texts'
import { readJob } from '../jobs/video-job'
import type { Execution } from './execution'
import type { RunOptions } from './run-options'
import { videoCall } from './video-call'

const KEY = 'c'.repeat(40)
const MP4 = Buffer.from('AAAAGGZ0eXBtcDQyAAAAAG1wNDJtcDQx', 'base64')
const DONE: VideoPoll = { state: 'done', videos: [{ mediaType: 'video/mp4', data: MP4 }] }
const REQUEST: VideoRequest = { mode: 'edit', prompt: 'rain', images: [], params: {}, inputSeconds: 3 }

type Wish = { keepsJobs?: boolean; stopped?: boolean } & Partial<Pick<RunOptions, 'cwd' | 'resumeOnly'>>

/** A provider that takes jobs and works until the test lets it finish, and one conversation that wants the clip. */
const studio = () => {
  const cwd = tempFolder()
  const index = fileIndex(path.join(cwd, 'video-jobs.json'))
  const asked: string[] = []
  const booked: SpentUsd[] = []
  const provider = {
    answer: { state: 'running' } as VideoPoll,
    submitting: Promise.resolve(),
    clip: Promise.resolve(new Response(MP4)),
    cancel: async () => {},
  }
  const model: ModelAdapter = {
    ...{
      id: 'fal/edit',
      provider: 'fal',
      label: '',
      edits: true,
      maxInputImages: 1,
      params: {},
      output: 'video',
    },
    estimate: () => 0,
    call: async () => ({ images: [], costUsd: 0 }),
    video: {
      modes: ['edit'],
      priceSource: '',
      estimate: (_params, _mode, { inputSeconds = 15 } = {}) => inputSeconds / 10,
      submit: async (_, { signal }) => {
        asked.push('submit')
        await provider.submitting
        if (signal.aborted) throw new Error('the submission was cut off')
        return '{"id":1}'
      },
      poll: async () => provider.answer,
      cancel: (handle) => {
        asked.push(`cancel ${handle}`)
        return provider.cancel()
      },
    },
  }

  /** One node of a run that wants the clip. */
  const want = (runId: string, { keepsJobs = false, stopped = false, ...given }: Wish = {}) => {
    const stop = new AbortController()
    if (stopped) stop.abort()
    const leftBehind: Promise<unknown>[] = []
    const execution = {
      options: {
        ...{ id: runId, cwd, name: 'film', by: 'ai', jobs: index, videoPollMs: 1, models: [model] },
        prices: new Map([['clip', 0.3]]),
        now: () => Date.now(),
        fetch: async () => provider.clip,
        onNodeCost: (spent: SpentUsd) => void booked.push(spent),
        ...given,
      },
      node: { id: 'clip', model: model.id },
      kind: { modelOutput: 'video', estimate: () => 0.3 },
      inputs: {},
      key: KEY,
      signal: stop.signal,
      spending: { usd: 0, bookedUsd: 0, credited: false },
      keepsJobs: () => keepsJobs,
      note: () => {},
      onLeftBehind: (work: Promise<unknown>) => void leftBehind.push(work),
    } as unknown as Execution
    const made = videoCall(execution, 'key', model, REQUEST).then(
      ({ videos, costUsd }) => `${videos.length} for ${costUsd}`,
      (error: Error) => error.message,
    )
    return { made, stop: () => stop.abort(), settled: () => Promise.all(leftBehind), execution }
  }
  /** Holds back the answer to the next submission until the result is called. */
  const holdSubmission = () => {
    let answer = () => {}
    provider.submitting = new Promise((resolve) => {
      answer = resolve
    })
    return answer
  }
  const saved = () => ({ job: readJob(cwd, KEY)?.job, listed: index.list().length })
  const whenSaved = () => vi.waitFor(() => expect(saved()).toEqual(SAVED))
  return { cwd, asked, booked, provider, holdSubmission, want, saved, whenSaved }
}

const SAVED = { job: '{"id":1}', listed: 1 }
const GONE = { job: undefined, listed: 0 }

test('two runs wait for one job, which is booked once at the price for the length of its clip', async () => {
  const { asked, booked, provider, want, whenSaved } = studio()
  const runs = [want('a'), want('b'), want('c')]
  await whenSaved()
  runs[0]?.stop()
  provider.answer = DONE
  expect(await Promise.all(runs.map(({ made }) => made))).toEqual(['cancelled', '1 for 0.3', '1 for 0'])
  expect(asked).toEqual(['submit'])
  expect(booked).toEqual([{ runId: 'a', nodeId: 'clip', usd: 0.3 }])
})

test('a clip that was booked and then lost is fetched again for nothing', async () => {
  const { asked, booked, provider, want, saved } = studio()
  provider.answer = DONE
  expect(await want('a').made).toBe('1 for 0.3')
  expect(saved()).toEqual(SAVED) // until the run has stored the clip
  expect(await want('b').made).toBe('1 for 0')
  expect([asked.length, booked.length]).toEqual([1, 1])
})

test('the last run to be cancelled calls the job off', async () => {
  const { asked, want, saved, whenSaved } = studio()
  const run = want('a')
  await whenSaved()
  run.stop()
  expect(await run.made).toBe('cancelled')
  await run.settled()
  expect(saved()).toEqual(GONE)
  expect(asked).toEqual(['submit', 'cancel {"id":1}'])
})

test('a clip that goes on being made after a stop is not ordered and paid a second time', async () => {
  const { asked, booked, provider, want, saved, whenSaved } = studio()
  provider.cancel = async () => {
    throw new Error('the job is running')
  }
  const run = want('a')
  await whenSaved()
  run.stop()
  expect(await run.made).toBe('cancelled')
  await run.settled()
  expect(saved()).toEqual(SAVED)
  provider.answer = DONE
  expect(await want('b').made).toBe('1 for 0.3')
  expect([asked, booked.length]).toEqual([['submit', 'cancel {"id":1}'], 1])
})

test('a run that is cancelled while it fetches the clip has paid for it, and leaves it to the next one', async () => {
  const { asked, booked, provider, want, saved } = studio()
  provider.answer = { state: 'done', videos: [{ url: 'https://clips.example/a' }] }
  provider.clip = new Promise(() => {})
  const run = want('a')
  await vi.waitFor(() => expect(booked).toEqual([{ runId: 'a', nodeId: 'clip', usd: 0.3 }]))
  run.stop()
  expect(await run.made).toBe('cancelled')
  await run.settled()
  expect(saved()).toEqual(SAVED)
  provider.clip = Promise.resolve(new Response(MP4))
  expect(await want('b').made).toBe('1 for 0')
  expect([asked, booked.length]).toEqual([['submit'], 1])
})

test('a suspended run leaves the job to the next one', async () => {
  const { asked, provider, want, saved, whenSaved } = studio()
  const run = want('a', { keepsJobs: true })
  await whenSaved()
  run.stop()
  expect(await run.made).toBe('cancelled')
  expect(saved()).toEqual(SAVED)
  provider.answer = DONE
  expect(await want('b').made).toBe('1 for 0.3')
  expect(asked).toEqual(['submit'])
})

test.each([
  ['suspended', true, SAVED, ['submit']],
  ['cancelled', false, GONE, ['submit', 'cancel {"id":1}']],
])('a run that is %s while it submits leaves no unknown job', async (_, keepsJobs, state, requests) => {
  const { cwd, asked, holdSubmission, want, saved } = studio()
  const answer = holdSubmission()
  const run = want('a', { keepsJobs })
  await vi.waitFor(() => expect(asked).toEqual(['submit']))
  run.stop()
  expect(await run.made).toBe('cancelled')
  answer()
  await run.settled()
  expect(saved()).toEqual(state)
  expect(asked).toEqual(requests)
  expect(readdirSync(path.join(cwd, '.pelmoria/image/jobs'))).toHaveLength(keepsJobs ? 1 : 0)
})

test('a run that begins while a cancelled one still submits takes its job over', async () => {
  const { asked, provider, holdSubmission, want } = studio()
  const answer = holdSubmission()
  provider.answer = DONE
  const first = want('a')
  await vi.waitFor(() => expect(asked).toEqual(['submit']))
  first.stop()
  await first.made
  const second = want('b')
  answer()
  expect(await second.made).toBe('1 for 0.3')
  expect(asked).toEqual(['submit'])
})

test.each([
  ['a stopped run', { stopped: true }, 'cancelled'],
  ['a run after a restart', { resumeOnly: true }, JOB_COPY.resumed],
  ['a run whose folder takes no job', { cwd: '/nowhere' }, GRAPH_COPY.noFolder],
])('%s submits nothing', async (_, wish, message) => {
  const { asked, want } = studio()
  expect(await want('a', wish).made).toBe(message)
  expect(asked).toEqual([])
})
