/*
 * Tests how `startPixels` shares, ends and replaces worker threads. Most tests run a scripted
 * worker, written to a temporary folder, whose behaviour is chosen by the job's input, so that
 * crashes, endless loops and full memory can be caused on demand. The last test builds the real
 * worker program and compares its preview with a picture resized in the test itself.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { difference, testPicture } from '../../../testing/pictures'
import { tempFolder } from '../../../testing/temp-db'
import { testProgram } from '../../../testing/test-program'
import { decode } from '../media/decode'
import { encodePng } from '../media/png'
import { resize } from './resize'
import { startPixels } from './start-pixels'

/** A worker program that does what the job's input says. Normally it returns the thread's id. */
const SCRIPTED = `
import { parentPort, threadId } from 'node:worker_threads'
parentPort.on('message', ({ input }) => {
  if (input === 'crash') process.nextTick(() => { throw new Error('secret detail') })
  else if (input === 'leave') process.exit(0)
  else if (input === 'fill memory') for (const all = []; ; ) all.push(new Array(1e6).fill({}))
  else if (input === 'hang') for (;;);
  else if (input === 'fail') parentPort.postMessage({ error: '크기가 맞지 않아요' })
  else setTimeout(() => parentPort.postMessage({ output: threadId }), 20)
})`

/**
 * The orders are not valid inputs of the "preview" job, hence the casts. The pool passes them on
 * unread, and the scripted worker looks only at `input`.
 */
const scripted = (options?: { idleMs?: number; heapMb?: number }) => {
  const program = path.join(tempFolder(), 'worker.mjs')
  writeFileSync(program, SCRIPTED)
  const pixels = startPixels(program, options)
  onTestFinished(() => pixels.stop())
  const run = (order: string, signal?: AbortSignal) =>
    pixels.run('preview', order as never, signal) as Promise<unknown> as Promise<number>
  return { run, stop: () => pixels.stop() }
}

test('jobs share a few threads, which end when they are not needed', async () => {
  const { run } = scripted({ idleMs: 100 })
  // Nine jobs of about 20 ms arrive together while three threads at most may run, so the other six
  // have to wait and thread ids repeat.
  const threads = new Set(await Promise.all(Array.from({ length: 9 }, () => run('work'))))
  expect(threads.size).toBe(3)
  expect(threads).toContain(await run('work'))
  await vi.waitFor(async () => {
    // A job restarts its thread's idle time, so each attempt first waits 300 ms, well beyond the
    // limit of 100 ms. A new id then shows that the old threads have ended.
    await new Promise((resolve) => setTimeout(resolve, 300))
    expect(threads).not.toContain(await run('work'))
  })
})

test('a job that comes while an idle thread ends gets another one', async () => {
  const { run } = scripted({ idleMs: 1 })
  for (let i = 0; i < 30; i++) {
    expect(await run('work')).toBeGreaterThan(0)
    // Pauses of 0 to 3 ms lie around the idle limit of 1 ms, so jobs can arrive before, during and
    // after the end of a thread.
    await new Promise((resolve) => setTimeout(resolve, i % 4))
  }
})

test('a lost thread fails only its own job', async () => {
  const { run } = scripted()
  // Starts first and is awaited last, so it is in progress on another thread when the crash
  // happens.
  const bystander = run('work')
  const crashed = '이미지를 처리하다가 멈췄어요 · 다시 해 주세요'
  // An uncaught error and a plain exit both give the general message. An error that the worker
  // posts itself keeps its own text.
  await expect(run('crash')).rejects.toThrow(crashed)
  await expect(run('leave')).rejects.toThrow(crashed)
  await expect(run('fail')).rejects.toThrow('크기가 맞지 않아요')
  expect(await bystander).toBeGreaterThan(0)
  expect(await run('work')).toBeGreaterThan(0)
})

test('a job that takes all memory fails, and the engine lives', async () => {
  const { run } = scripted({ heapMb: 32 })
  await expect(run('fill memory')).rejects.toThrow('이 이미지를 처리하기에는 메모리가 모자라요')
  expect(await run('work')).toBeGreaterThan(0)
})

test('cancelling ends a job that runs and one that waits', async () => {
  const { run } = scripted()
  const stuck = new AbortController()
  // Occupies the three threads, so the next two jobs can only wait.
  const running = [1, 2, 3].map(() => run('hang', stuck.signal))
  const impatient = new AbortController()
  const waiting = run('work', impatient.signal)
  const patient = run('work')
  impatient.abort()
  await expect(waiting).rejects.toThrow('cancelled')
  // A thread in an endless loop cannot react to a message, so it has to be ended. The patient job
  // then needs a new thread.
  stuck.abort()
  for (const job of running) await expect(job).rejects.toThrow('cancelled')
  expect(await patient).toBeGreaterThan(0)
  // A signal that is already aborted is turned down before the job is queued.
  await expect(run('work', stuck.signal)).rejects.toThrow('cancelled')
})

test('stopping ends every job', async () => {
  const { run, stop } = scripted()
  // Three of these run and two wait, which covers both ways to cancel.
  const jobs = [1, 2, 3, 4, 5].map(() => run('hang'))
  // Handlers are attached before `stop`, or the rejections would count as unhandled.
  const ended = Promise.allSettled(jobs)
  await stop()
  for (const { status } of await ended) expect(status).toBe('rejected')
  await expect(run('work')).rejects.toThrow('cancelled')
})

test('the real program makes a preview, without loading the database', async () => {
  const program = await testProgram('../src/image/pixels/pixel-worker.ts')
  expect(readFileSync(program, 'utf8')).not.toContain('better-sqlite3')
  const pixels = startPixels(program)
  onTestFinished(() => pixels.stop())
  const photo = testPicture(400, 300)
  const file = path.join(tempFolder(), 'photo.png')
  writeFileSync(file, encodePng(photo))
  const jpeg = await pixels.run('preview', { file, side: 100, quality: 95 })
  const shown = decode({ mediaType: 'image/jpeg', data: jpeg ?? new Uint8Array() })
  // JPEG is lossy, so the pictures are compared by mean difference. 400×300 with a side of 100
  // gives 100×75.
  expect(difference(shown, resize(photo, 100, 75)).mean).toBeLessThan(5)
  expect(await pixels.run('preview', { file: `${file}.missing` })).toBeNull()
})
