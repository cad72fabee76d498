/*
 * Tests the wait for a clip with scripted answers and a clock that moves when the code sleeps, so
 * an hour of waiting takes no real time. The helper `wait` feeds the answers to `waitForJob` and
 * collects the clips or the error, the price, the notes and the minutes that went by. The cases
 * then check which answers end a wait, after how long, and whether the job is given up or kept for
 * a later run.
 */
import { expect, test } from 'vitest'
import type { FinishedJob, JobApi, JobPoll } from '../flow/model-adapter'
import { Refusal } from '../flow/refusal'
import type { ClipJob } from './clip-job'
import { JOB_COPY } from './texts'
import { type JobFailure, waitForJob } from './wait-for-job'

const MINUTE = 60_000
const MP4 = Buffer.from('AAAAGGZ0eXBtcDQyAAAAAG1wNDJtcDQx', 'base64')
const RUNNING: JobPoll = { state: 'running' }
const DONE: JobPoll = { state: 'done', clips: [{ mediaType: 'video/mp4', data: MP4 }] }
const doneWith = (...clips: FinishedJob['clips']): JobPoll => ({ state: 'done', clips })
const GONE = doneWith({ url: 'https://clips.example/a' })
const LOST = new Error('line lost')

/**
 * Plays the given answers, repeating the last one. Returns the outcome, the price, the notes and the time that passed.
 */
const wait = async (
  answers: (JobPoll | Error)[],
  given: Partial<ClipJob> & { ageMs?: number; pauseMs?: number } = {},
) => {
  const { ageMs = 0, pauseMs, ...fields } = given
  const submittedAt = 1_000_000
  // The one-hour limit counts from here, while the age of the job counts from `submittedAt`;
  // `ageMs` moves the two apart.
  const began = submittedAt + ageMs
  let time = began
  const notes: (string | undefined)[] = []
  let costUsd: number | undefined
  const api: JobApi = {
    poll: async () => {
      // The last answer stays in the list, so a single entry plays forever; an empty list counts
      // as running.
      const answer = (answers.length > 1 ? answers.shift() : answers[0]) ?? RUNNING
      if (answer instanceof Error) throw answer
      return answer
    },
  }
  // The given fields come last and win over the defaults. The estimate of 2.5 is the price
  // expected when an answer names none.
  const job: ClipJob = {
    ...{ v: 1, key: 'a'.repeat(40), model: 'm/v', job: '{}', submittedAt, graph: 'g', nodeId: 'n' },
    ...{ runId: 'r', sessionKey: null, by: 'ai', estimateUsd: 2.5 },
    ...fields,
  }
  const outcome = await waitForJob({
    api,
    kind: 'video',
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
    // Set, not added: a failed download is tried again and reports the price again.
    made: (usd) => {
      costUsd = usd
    },
  }).catch((error: Error) => error)
  return { outcome, costUsd, notes, minutes: (time - began) / MINUTE }
}

test('a clip comes with its price, and the person sees how long it takes', async () => {
  // Seven running answers, 10 seconds apart, fall at 0 to 60 seconds, so the last of them is the
  // first to say one minute.
  const answers: JobPoll[] = [
    { state: 'running', note: '차례를 기다려요' },
    ...Array<JobPoll>(6).fill(RUNNING),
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
  // The running answer between the two series resets the count, which would otherwise reach the
  // limit of eight.
  const lost = Array<Error>(7).fill(LOST)
  expect((await wait([...lost, RUNNING, ...lost, DONE])).outcome).toHaveLength(1)
})

const HOUR = 60 * MINUTE

test('a clip that was made while the PC slept or was off is fetched once the line is back', async () => {
  // A finished answer is taken before the limits of age and waiting time are looked at: here it
  // comes after 16 hours, then for a job 100 hours old.
  expect((await wait([RUNNING, LOST, DONE], { pauseMs: 8 * HOUR })).outcome).toHaveLength(1)
  expect((await wait([LOST, DONE], { ageMs: 100 * HOUR })).outcome).toHaveLength(1)
})

const misnamed = { mediaType: 'video/mp4', data: Buffer.from('RIFF....WAVE') }
const refusal = (status: number) => new Refusal('no', status)
/**
 * One millisecond past the limits, since a job of exactly 24 hours or 7 days has not expired yet.
 */
const OLD = 24 * HOUR + 1
const WEEK_OLD = 7 * 24 * HOUR + 1
const unreachable = (why: string) => JOB_COPY.unreachable('video', why)
const [expired, unknown] = [JOB_COPY.expired('video'), JOB_COPY.unknown('video')]
// The columns are the case, the answers, the age in ms, the message, the reason for giving up, the
// whole minutes waited and the price. Eight failures with 10 seconds between them take 70 seconds,
// hence the 1. Rows without a price expect that `made` was not called.
test.each<[string, (JobPoll | Error)[], number, string, JobFailure['givenUp'], number, number?]>([
  ['eight failed polls', [LOST], 0, unreachable('line lost'), false, 1],
  ['a job of yesterday on a PC that is offline', [LOST], OLD, unreachable('line lost'), false, 1],
  ['a service that is down', [refusal(503)], OLD, unreachable('no'), false, 1],
  ['a key that is refused', [refusal(401)], 0, unreachable('no'), false, 1],
  ['a key that is refused for a job of yesterday', [refusal(401)], OLD, unreachable('no'), false, 1],
  ['a key that is refused for a week', [refusal(401)], WEEK_OLD, expired, 'lost', 1],
  ['a service that is down after a week', [refusal(503)], WEEK_OLD, unreachable('no'), false, 1],
  ['a job that the provider does not know', [refusal(404)], 0, unknown, 'lost', 1],
  ['a job that takes too long', [RUNNING], 0, JOB_COPY.late('video'), false, 60],
  ['a job of yesterday that is still not done', [RUNNING], OLD, expired, 'lost', 0],
  ['a refusal', [{ state: 'failed', error: 'Kling: no' }], 0, 'Kling: no', 'refused', 0],
  ['a refusal of yesterday', [{ state: 'failed', error: 'Kling: no' }], OLD, 'Kling: no', 'refused', 0],
  ['a refusal that costs', [{ state: 'failed', error: 'fal: no', isCharged: true }], 0, 'fal: no', 'lost', 0],
  ['no clip', [doneWith()], 0, JOB_COPY.notVideo, 'lost', 0, 2.5],
  ['a sound', [doneWith(misnamed)], 0, JOB_COPY.notVideo, 'lost', 0, 2.5],
  ['a clip that cannot be fetched', [GONE], 0, `${JOB_COPY.badUrl} (HTTP 404)`, false, 1, 2.5],
  ['a clip of yesterday that is gone', [GONE], OLD, expired, 'lost', 1, 2.5],
])('the wait ends with %s', async (_, answers, ageMs, text, reason, minutes, usd) => {
  const { outcome, costUsd, ...end } = await wait(answers, { ageMs })
  const { message, givenUp } = outcome as JobFailure
  expect([message, givenUp, costUsd]).toEqual([text, reason, usd])
  expect(Math.floor(end.minutes)).toBe(minutes)
})
