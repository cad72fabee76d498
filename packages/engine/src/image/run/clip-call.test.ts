/*
 * Tests the life of a paid video job, from the order through polling, cancelling and fetching to
 * booking and storing. `studio` sets up a scripted provider and runs that share one key, so they
 * compete for the same clip. A test changes the provider's answers between steps and then checks
 * three things: which requests went out, which run was charged, and what is still saved. Many
 * steps depend on order, so the tests wait for a request or a saved job before they stop a run or
 * change an answer.
 */
import { readdirSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { runPc } from '../../../testing/run-pc'
import { tempFolder } from '../../../testing/temp-db'
import { failureText } from '../../core'
import { readManifest } from '../cache/read-manifest'
import { AnswerLost } from '../flow/answer-lost'
import type { JobPoll, ModelAdapter, VideoRequest } from '../flow/model-adapter'
import { Refusal } from '../flow/refusal'
import { makeImageDir } from '../graph-files/image-folder'
import { GRAPH_COPY } from '../graph-files/texts'
import { readJob } from '../jobs/clip-job'
import type { UnawaitedClip } from '../jobs/clip-wait'
import { JOB_COPY } from '../jobs/texts'
import type { Execution } from './execution'
import { modelCalls } from './model-calls'
import type { RunOptions } from './run-options'
import { RUN_COPY } from './texts'

const KEY = 'c'.repeat(40)
const MP4 = Buffer.from('AAAAGGZ0eXBtcDQyAAAAAG1wNDJtcDQx', 'base64')
const DONE: JobPoll = { state: 'done', clips: [{ mediaType: 'video/mp4', data: MP4 }] }
const REQUEST: VideoRequest = { mode: 'edit', prompt: 'rain', images: [], params: {}, inputSeconds: 3 }

/**
 * What differs between runs: whether a stopped run keeps its clip, whether it is stopped before it
 * starts, and which run options it replaces.
 */
type Wish = { keepsClip?: boolean; stopped?: boolean } & Partial<Pick<RunOptions, 'cwd' | 'resumeOnly'>>

/** A scripted provider whose jobs end when the test says so, and one conversation that orders a clip. */
const studio = (pollMs = 1) => {
  const cwd = tempFolder()
  const asked: string[] = []
  const provider = {
    answer: { state: 'running' } as JobPoll | Error,
    /** The only key that the provider accepts. */
    key: 'the-key',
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
    // The image side of the adapter costs nothing and makes nothing. The tests use its `video`
    // part.
    estimate: () => 0,
    call: async () => ({ images: [], costUsd: 0 }),
    video: {
      modes: ['edit'],
      priceSource: '',
      // A tenth of a dollar per second: the 3 seconds of `REQUEST` give 0.3, the price agreed to
      // in `want`. Without a length it would be 1.5, so a booking of 0.3 shows that the length was
      // passed on.
      estimate: (_params, _mode, { inputSeconds = 15 } = {}) => inputSeconds / 10,
      submit: async (_, { signal }) => {
        // Noted before the wait, so a test can see that an order is under way while its answer is
        // held back.
        asked.push('submit')
        await provider.submitting
        // Checked after the wait: if the signal given to the submission were aborted meanwhile,
        // the job's handle would be lost.
        if (signal.aborted) throw new Error('the submission was cut off')
        return '{"id":1}'
      },
      poll: async (_, { key }) => {
        // The key is compared on each poll, so a test can make a key invalid after the order was
        // accepted.
        if (key !== provider.key) throw new Refusal('refused', 401)
        if (provider.answer instanceof Error) throw provider.answer
        return provider.answer
      },
      cancel: (handle) => {
        asked.push(`cancel ${handle}`)
        return provider.cancel()
      },
    },
  }
  const unawaited: UnawaitedClip[] = []
  const person = { key: 'the-key' }
  // Polls every millisecond by default. `keyFor` reads `person.key` when it is called, so a test
  // can replace the key while a job exists.
  const pc = runPc({
    ...{ models: [model], fetch: () => provider.clip, pollMs, keyFor: () => person.key },
    unawaited: async (clip) => void unawaited.push(clip),
  })
  // Ends the work on clips with the test, since some tests leave a job that would go on being
  // polled.
  onTestFinished(() => pc.clips.stop())

  /** One node of a run that orders the clip. */
  const want = (runId: string, { keepsClip = false, stopped = false, ...given }: Wish = {}) => {
    const stop = new AbortController()
    if (stopped) stop.abort()
    const step = { runId, nodeId: 'clip', sessionKey: 'chat' }
    // Holds just the fields that these tests need, hence the cast. The agreed price of 0.3 equals
    // the estimate, so the price check passes.
    const execution = {
      options: {
        ...{ id: runId, cwd, name: 'film', by: 'ai', force: [], prices: new Map([['clip', 0.3]]) },
        ...given,
      },
      ...{ pc, step },
      node: { id: 'clip', model: model.id },
      kind: { modelOutput: 'video', estimate: () => 0.3 },
      inputs: {},
      key: KEY,
      signal: stop.signal,
      spending: { usd: 0, bookedUsd: 0, cutOff: false, credited: false },
      keepsClip: () => keepsClip,
      note: () => {},
    } as unknown as Execution
    // Resolves to a short text for success and failure alike. A test can thus compare outcomes
    // directly, and a run that nobody awaits causes no unhandled rejection.
    const made = modelCalls(execution, { key: 'key' })
      .video(model, REQUEST)
      .then(
        ({ values, costUsd }) => `${values.length} for ${costUsd}`,
        (error: Error) => error.message,
      )
    return { made, stop: () => stop.abort() }
  }
  /** Delays the answer to the next submission until the returned function is called. */
  const holdSubmission = () => {
    // The promise runs its function at once, so `answer` is already the real resolver when it is
    // returned.
    let answer = () => {}
    provider.submitting = new Promise((resolve) => {
      answer = resolve
    })
    return answer
  }
  // The three traces of an open job: its file in the folder, its entry in the list, and the money
  // that is due but not booked.
  const saved = () => ({ job: readJob(cwd, KEY)?.job, listed: pc.listed(), dueUsd: dueUsd() })
  // The part of today's total that is not booked yet: 0.3 while a clip is on order, 0 once it is
  // paid.
  const dueUsd = () => pc.spend.todayWith([]) - pc.spend.today()
  const whenSaved = () => vi.waitFor(() => expect(saved()).toEqual(SAVED))
  /** Run and amount of each booking. */
  const booked = () =>
    pc.core.db.prepare(`SELECT run_id || ' ' || usd FROM image_spend WHERE state = 'booked'`).pluck().all()
  return { cwd, asked, pc, person, booked, provider, unawaited, holdSubmission, want, saved, whenSaved }
}

/**
 * The state while a job is open and unpaid, and the state when nothing is left of it. A job that
 * is paid but not stored is `SAVED` with `dueUsd` 0.
 */
const SAVED = { job: '{"id":1}', listed: 1, dueUsd: 0.3 }
const GONE = { job: undefined, listed: 0, dueUsd: 0 }

test('two runs wait for one job, which is booked once at the price for the length of its clip', async () => {
  const { asked, booked, provider, want, saved, whenSaved } = studio()
  const runs = [want('a'), want('b'), want('c')]
  await whenSaved()
  // Two runs still wait, so this stop must not call the job off. The stopped run pays nothing, the
  // next one pays 0.3, and the last gets the clip for 0.
  runs[0]?.stop()
  provider.answer = DONE
  expect(await Promise.all(runs.map(({ made }) => made))).toEqual(['cancelled', '1 for 0.3', '1 for 0'])
  expect(asked).toEqual(['submit'])
  expect(booked()).toEqual(['b 0.3']) // the first caller that was still waiting
  expect(saved()).toEqual(GONE)
})

test('a clip that could not be stored is paid once, and fetched again for nothing', async () => {
  const { cwd, asked, booked, provider, want, saved } = studio()
  provider.answer = DONE
  const results = path.join(makeImageDir(cwd), 'results')
  // A file in the place of the results folder makes storing fail after the provider has delivered.
  writeFileSync(results, 'no folder')
  expect(await want('a').made).toContain('EEXIST')
  // The money is booked, but the job stays saved. That is what lets the next run fetch the clip
  // without a second order.
  expect(saved()).toEqual({ ...SAVED, dueUsd: 0 })
  rmSync(results)
  expect(await want('b').made).toBe('1 for 0')
  expect([asked, booked()]).toEqual([['submit'], ['a 0.3']])
})

test.each([1, 2])('the last run to be cancelled calls the job off, in %i requests', async (requests) => {
  const { asked, pc, provider, want, saved, whenSaved } = studio()
  let left = requests
  provider.cancel = async () => {
    left -= 1
    // A lost answer leaves open whether the provider got the request, so it is sent again. With
    // two requests, the first is lost and the second succeeds.
    if (left > 0) throw new AnswerLost('')
  }
  const run = want('a')
  await whenSaved()
  run.stop()
  expect(await run.made).toBe('cancelled')
  // A stopped run returns before the provider has answered the cancellation, so the test waits for
  // the decision before it looks at the state.
  await pc.clips.decided()
  expect(saved()).toEqual(GONE)
  expect(asked).toEqual(['submit', ...Array(requests).fill('cancel {"id":1}')])
})

test('a clip that is ready when its run is stopped is not called off, but stored and paid', async () => {
  // With a minute between polls, no regular poll falls into the test. The finished clip can only
  // be noticed by the check that the stop causes.
  const { asked, booked, provider, want, saved, whenSaved } = studio(60_000)
  const run = want('a')
  await whenSaved()
  provider.answer = DONE // but the engine has not polled yet
  run.stop()
  await vi.waitFor(() => expect(saved()).toEqual(GONE))
  expect([asked, booked()]).toEqual([['submit'], ['a 0.3']])
})

test('a run that begins while the job is called off orders a clip of its own', async () => {
  const { asked, provider, want, whenSaved } = studio()
  const run = want('a')
  await whenSaved()
  // Keeps the cancellation open until the test calls `answer`, so that the second run begins in
  // the middle of it.
  let answer = () => {}
  provider.cancel = () =>
    new Promise((resolve) => {
      answer = resolve
    })
  run.stop()
  await vi.waitFor(() => expect(asked).toHaveLength(2))
  const next = want('b')
  provider.answer = DONE
  answer()
  expect(await next.made).toBe('1 for 0.3')
  expect(asked).toEqual(['submit', 'cancel {"id":1}', 'submit'])
})

test('a run that joins a stopped job whose model then stops after all orders a clip of its own', async () => {
  const { asked, booked, pc, provider, holdSubmission, want, whenSaved } = studio()
  // The model may go on in spite of the cancellation, so the job stays open after the stop and the
  // second run can join it.
  provider.answer = { state: 'running', mayIgnoreCancel: true }
  const run = want('a')
  await whenSaved()
  run.stop()
  await run.made
  await pc.clips.decided()
  const next = want('b')
  // The provider still answers "failed" when the second order goes out. Holding that order back
  // gives the test time to set `DONE`, or the new job would be polled with the old answer.
  const answer = holdSubmission()
  provider.answer = { state: 'failed', error: 'cancelled', isCancelled: true }
  await vi.waitFor(() => expect(asked).toEqual(['submit', 'cancel {"id":1}', 'submit']))
  provider.answer = DONE
  answer()
  expect(await next.made).toBe('1 for 0.3')
  expect(booked()).toEqual(['b 0.3'])
})

test.each([
  ['cannot be asked', new Error('line lost')],
  ['waits for its turn', { state: 'running' }],
] as const)('a model that %s, but is at work once its job is called off, still counts', async (_, answer) => {
  const { pc, provider, want, saved, whenSaved } = studio(60_000)
  const run = want('a')
  await whenSaved()
  // Set once the job is saved, so the stop meets this answer when it looks at the job before
  // cancelling.
  provider.answer = answer
  provider.cancel = async () => {
    // The state changes during the cancellation itself. What was known before it is therefore not
    // enough to drop the job and its cost.
    provider.answer = { state: 'running', mayIgnoreCancel: true }
  }
  run.stop()
  await run.made
  await pc.clips.decided()
  expect(saved()).toEqual(SAVED)
})

test.each(['the next run', 'nobody'])(
  'a clip that goes on being made after a stop is paid once and stored, when %s waits for it',
  async (who) => {
    const { cwd, asked, pc, booked, provider, want, saved, whenSaved } = studio()
    // The provider refuses the cancellation, so the clip will still be made and charged, and the
    // job has to stay.
    provider.cancel = async () => {
      throw new Error('the job is running')
    }
    const run = want('a')
    await whenSaved()
    run.stop()
    expect(await run.made).toBe('cancelled')
    await pc.clips.decided()
    expect(saved()).toEqual(SAVED)
    // Until another run takes the clip, the open amount belongs to the run that ordered it.
    expect(pc.spend.unfinishedClips('a')).toEqual({ clips: 1, usd: 0.3 })
    const next = who === 'nobody' ? undefined : want('b')
    provider.answer = DONE
    if (next) expect(await next.made).toBe('1 for 0.3')
    await vi.waitFor(() => expect(saved()).toEqual(GONE))
    // The run that waits for the clip pays for it. If nobody waits, the run that ordered it does.
    expect([asked, booked()]).toEqual([['submit', 'cancel {"id":1}'], [next ? 'b 0.3' : 'a 0.3']])
    expect(await readManifest(cwd, KEY)).toHaveLength(1)
    // By now the clip is stored, so a later run costs nothing.
    expect(await want('c').made).toBe('1 for 0')
  },
)

test('a clip whose provider cannot be reached counts, and is fetched once it can', async () => {
  const { booked, provider, want, saved } = studio()
  provider.answer = new Error('line lost')
  expect(await want('a').made).toBe(JOB_COPY.unreachable('video', 'line lost'))
  expect(saved()).toEqual(SAVED)
  provider.answer = DONE
  // No run is waiting any more. The clip is fetched because the engine goes on asking for the open
  // job.
  await vi.waitFor(() => expect(saved()).toEqual(GONE))
  expect(booked()).toEqual(['a 0.3'])
})

test('a new key helps with a clip that was ordered with one that is refused since', async () => {
  const { asked, person, provider, want, saved } = studio()
  provider.answer = DONE
  // The order went through, but polls with the old key are now refused. That leaves the job saved,
  // just like a lost connection.
  provider.key = 'new'
  expect(await want('a').made).toBe(JOB_COPY.unreachable('video', 'refused'))
  expect(saved()).toEqual(SAVED)
  person.key = 'new'
  expect(await want('b').made).toBe('1 for 0.3')
  expect(asked).toEqual(['submit'])
})

test('a run that is cancelled while it fetches the clip has paid for it, and leaves it to the next one', async () => {
  const { asked, booked, provider, want, saved } = studio()
  provider.answer = { state: 'done', clips: [{ url: 'https://clips.example/a' }] }
  // The clip is delivered as an address this time, so its download is a separate step that the
  // test can hold open.
  let arrive = (_clip: Response) => {}
  provider.clip = new Promise((resolve) => {
    arrive = resolve
  })
  const run = want('a')
  // Booked while the download is still pending: the cost arises when the provider is done, not
  // when the clip arrives.
  await vi.waitFor(() => expect(booked()).toEqual(['a 0.3']))
  run.stop()
  expect(await run.made).toBe('cancelled')
  expect(saved()).toEqual({ ...SAVED, dueUsd: 0 })
  const next = want('b')
  arrive(new Response(MP4))
  expect(await next.made).toBe('1 for 0')
  expect([asked, booked()]).toEqual([['submit'], ['a 0.3']])
})

test.each([
  ['suspended', true, SAVED, ['submit']],
  ['cancelled', false, GONE, ['submit', 'cancel {"id":1}']],
])('a run that is %s while it submits leaves no unknown job', async (_, keepsClip, state, requests) => {
  const { cwd, asked, holdSubmission, want, saved } = studio()
  const answer = holdSubmission()
  const run = want('a', { keepsClip })
  await vi.waitFor(() => expect(asked).toEqual(['submit']))
  // The run ends at once, though the order has no answer yet. When the answer comes, `keepsClip`
  // decides whether the job is saved for later or called off.
  run.stop()
  expect(await run.made).toBe('cancelled')
  answer()
  await vi.waitFor(() => expect(saved()).toEqual(state))
  expect(asked).toEqual(requests)
  // Counts the files as well, since a leftover that `readJob` does not return would go unnoticed
  // in `saved`.
  expect(readdirSync(path.join(cwd, '.pelmoria/image/jobs'))).toHaveLength(keepsClip ? 1 : 0)
})

// A refusal proves that nothing was ordered, so nothing is booked. After a lost answer the job may
// exist, so the full 0.3 is booked although no clip can be fetched.
test.each([
  ['refused', new Error('no credit'), []],
  ['lost', new AnswerLost(''), ['a 0.3']],
])('an order whose answer is %s has cost what it may have', async (_, error, paid) => {
  const { booked, provider, want, saved } = studio()
  provider.submitting = Promise.reject(error)
  expect(await want('a').made).toBe(failureText(error))
  expect([saved(), booked()]).toEqual([GONE, paid])
})

test('what an order has cost is reported also when its run was stopped before the answer was lost', async () => {
  const { asked, provider, unawaited, want } = studio()
  let lose = (_error: Error) => {}
  provider.submitting = new Promise((_, reject) => {
    lose = reject
  })
  const run = want('a')
  await vi.waitFor(() => expect(asked).toEqual(['submit']))
  run.stop()
  await run.made
  lose(new AnswerLost(''))
  const payment = { runId: 'a', nodeId: 'clip', usd: 0.3 }
  // The run has already returned and cannot report the cost itself, so it arrives through
  // `unawaited`, with an error and no values.
  await vi.waitFor(() =>
    expect(unawaited).toMatchObject([{ payment, values: [], error: expect.any(String) }]),
  )
})

test('a run that begins while a cancelled one still submits takes its job over', async () => {
  const { asked, provider, holdSubmission, want } = studio()
  const answer = holdSubmission()
  provider.answer = DONE
  const first = want('a')
  await vi.waitFor(() => expect(asked).toEqual(['submit']))
  // The submission has no answer yet when its only run stops. The second run joins before the
  // answer, so the job is neither called off nor ordered again.
  first.stop()
  await first.made
  const second = want('b')
  answer()
  expect(await second.made).toBe('1 for 0.3')
  expect(asked).toEqual(['submit'])
})

test('a run that was to share a clip orders none when that has gone and the limits are reached', async () => {
  const { asked, pc, want } = studio()
  // The limit of 0.2 is below the price of 0.3, so a run without a reservation is turned down
  // before it orders.
  pc.spend.setSettings({ dailyCapUsd: 0.2 })
  expect(await want('a').made).toBe(RUN_COPY.notPriced)
  // With the amount reserved for run b, the same order goes out in spite of the limit.
  pc.spend.reserve({ runId: 'b', sessionKey: 'chat' }, [{ nodeId: 'clip', usd: 0.3 }]) // as if the person had agreed
  const agreed = want('b')
  await vi.waitFor(() => expect(asked).toEqual(['submit']))
  agreed.stop()
})

// Three reasons to fail before the provider is asked. None of them may leave a job or an amount
// due.
test.each([
  ['a stopped run', { stopped: true }, 'cancelled'],
  ['a run after a restart', { resumeOnly: true }, JOB_COPY.resumed],
  ['a run whose folder takes no job', { cwd: '/nowhere' }, GRAPH_COPY.noFolder],
])('%s submits nothing', async (_, wish, message) => {
  const { asked, saved, want } = studio()
  expect(await want('a', wish).made).toBe(message)
  expect(asked).toEqual([])
  expect(saved()).toEqual(GONE)
})
