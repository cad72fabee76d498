import { expect, test } from 'vitest'
import type { VideoModelApi, VideoPoll } from '../flow/model-adapter'
import { JOB_COPY } from './texts'
import type { VideoJob } from './video-job'
import { type JobFailure, waitForJob } from './wait-for-job'

const MINUTE = 60_000
const MP4 = Buffer.from('AAAAGGZ0eXBtcDQyAAAAAG1wNDJtcDQx', 'base64')
const RUNNING: VideoPoll = { state: 'running' }
const DONE: VideoPoll = { state: 'done', videos: [{ mediaType: 'video/mp4', data: MP4 }] }
const doneWith = (...videos: (VideoPoll & { state: 'done' })['videos']): VideoPoll => ({
  state: 'done',
  videos,
})
const LOST = new Error('line lost')

/**
 * Plays the given answers, repeating the last one. Returns the outcome, the price, the notes and the time that passed.
 */
const wait = async (
  answers: (VideoPoll | Error)[],
  given: Partial<VideoJob> & { ageMs?: number; pauseMs?: number } = {},
) => {
  const { ageMs = 0, pauseMs, ...fields } = given
  const submittedAt = 1_000_000
  const began = submittedAt + ageMs
  let time = began
  const notes: (string | undefined)[] = []
  let costUsd: number | undefined
  const video: VideoModelApi = {
    modes: ['text'],
    priceSource: '',
    estimate: () => 0,
    submit: async () => '',
    poll: async () => {
      const answer = (answers.length > 1 ? answers.shift() : answers[0]) ?? RUNNING
      if (answer instanceof Error) throw answer
      return answer
    },
  }
  const job: VideoJob = {
    ...{ v: 1, key: 'a'.repeat(40), model: 'm/v', job: '{}', submittedAt, graph: 'g', nodeId: 'n' },
    ...{ runId: 'r', sessionKey: null, by: 'ai', estimateUsd: 2.5 },
    ...fields,
  }
  const outcome = await waitForJob({
    video,
    job,
    ctx: {
      key: 'k',
      signal: new AbortController().signal,
      fetch: async () => new Response('gone', { status: 404 }),
    },
    now: () => time,
    since: () => began,
    sleep: async (ms) => {
      time += pauseMs ?? ms
    },
    note: (text) => notes.push(text),
    made: (usd) => {
      costUsd = usd
    },
  }).catch((error: Error) => error)
  return { outcome, costUsd, notes, minutes: (time - began) / MINUTE }
}

test('a clip comes with its price, and the person sees how long it takes', async () => {
  const answers: VideoPoll[] = [
    { state: 'running', note: '차례를 기다려요' },
    ...Array<VideoPoll>(6).fill(RUNNING),
    DONE,
  ]
  const { outcome, costUsd, notes } = await wait(answers)
  expect(outcome).toEqual([{ mediaType: 'video/mp4', data: MP4 }])
  expect(costUsd).toBe(2.5)
  expect([...new Set(notes)]).toEqual([
    '영상 만드는 중 · 방금 보냄 · 차례를 기다려요',
    '영상 만드는 중 · 방금 보냄',
    '영상 만드는 중 · 1분째',
    '영상 받는 중',
    undefined,
  ])
})

test('the price that the provider names counts', async () => {
  expect((await wait([{ ...DONE, costUsd: 1.9 }])).costUsd).toBe(1.9)
})

test('seven failed polls in a row are borne, again and again', async () => {
  const lost = Array<Error>(7).fill(LOST)
  expect((await wait([...lost, RUNNING, ...lost, DONE])).outcome).toHaveLength(1)
})

const HOUR = 60 * MINUTE

test('a clip that was made while the PC slept is fetched once the line is back', async () => {
  expect((await wait([RUNNING, LOST, DONE], { pauseMs: 8 * HOUR })).outcome).toHaveLength(1)
})

const misnamed = { mediaType: 'video/mp4', data: Buffer.from('RIFF....WAVE') }
test.each([
  ['eight failed polls', [LOST], {}, { message: JOB_COPY.unreachable('line lost'), givenUp: false }, 1],
  ['a job that takes too long', [RUNNING], {}, { message: JOB_COPY.late, givenUp: false }, 60],
  ['a job of yesterday', [DONE], { ageMs: 24 * HOUR + 1 }, { message: JOB_COPY.expired, givenUp: true }, 0],
  ['a refusal', [{ state: 'failed', error: 'Kling: no' }], {}, { message: 'Kling: no', givenUp: true }, 0],
  ['no clip', [doneWith()], {}, { message: JOB_COPY.notVideo, givenUp: true, costUsd: 2.5 }, 0],
  ['a sound', [doneWith(misnamed)], {}, { message: JOB_COPY.notVideo, givenUp: true, costUsd: 2.5 }, 0],
  [
    'a clip that cannot be fetched',
    [doneWith({ url: 'https://clips.example/a' })],
    {},
    { message: `${JOB_COPY.badUrl} (HTTP 404)`, givenUp: false, costUsd: 2.5 },
    0,
  ],
] as [string, (VideoPoll | Error)[], { ageMs?: number }, object, number][])(
  'the wait ends with %s',
  async (_, answers, given, failure, minutes) => {
    const { outcome, costUsd, ...end } = await wait(answers, given)
    const { message, givenUp } = outcome as JobFailure
    expect({ message, givenUp, costUsd }).toEqual(failure)
    expect(Math.floor(end.minutes)).toBe(minutes)
  },
)
