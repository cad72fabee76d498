/*
 * Runs real child processes to check output collection, exit codes, time limits and stopping, and
 * checks the search for orphaned stubs on a made-up process list. The children are short scripts
 * for the Node program that runs the tests. Where a helper must be seen to live or die, it keeps
 * appending to a file, and the test looks whether that file still grows.
 */
import { existsSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { stillGrows } from '../../testing/still-grows'
import { runProcess } from './run-process'
import { runStoppable } from './run-stoppable'
import { startStoppable } from './start-stoppable'
import { stubOrphans, WORKER_STUB } from './stub-orphans'

const node = process.execPath

test('gives the exit code and output, with letters that arrive in two halves', async () => {
  // Each of the two letters takes three bytes in UTF-8, so the first four bytes end inside the
  // second letter. Decoding each chunk by itself would garble it.
  const script = `
    const [a, b] = [Buffer.from('한글').subarray(0, 4), Buffer.from('한글').subarray(4)]
    process.stdout.write(a)
    setTimeout(() => { process.stdout.write(b); console.error('why'); process.exitCode = 3 }, 50)`
  expect(await runProcess(node, ['-e', script])).toEqual({ code: 3, stdout: '한글', stderr: 'why\n' })
})

test('fails only when a program cannot start', async () => {
  await expect(runProcess('pelmoria-no-such-program', [])).rejects.toThrow('ENOENT')
  // Running out of time is no rejection: the result arrives with a null code.
  const ended = await runProcess(node, ['-e', 'setInterval(() => {}, 1000)'], { timeout: 200 })
  expect(ended.code).toBeNull()
})

test('a stoppable program keeps the end of its output, and one that cannot start says why', async () => {
  const options = { signal: new AbortController().signal, keep: 6 }
  const heard: string[] = []
  const script = `process.stdout.write('첫째 한글'); setTimeout(() => { console.error('끝'); process.exitCode = 2 }, 50)`
  const result = await runStoppable(node, ['-e', script], {
    ...options,
    onStdout: (text) => void heard.push(text),
  })
  // `keep` applies to each text separately. `stdout` has five characters and stays whole, while
  // both streams together have seven, so `output` loses its first. `onStdout` hears the uncut
  // text.
  expect(result).toEqual({
    ...{ code: 2, timedOut: false },
    ...{ stdout: '첫째 한글', stderr: '끝\n', output: '째 한글끝\n' },
  })
  expect(heard.join('')).toBe('첫째 한글')
  const missing = await runStoppable('pelmoria-no-such-program', [], { ...options, keep: 100 })
  const why = expect.stringContaining('ENOENT')
  expect(missing).toMatchObject({ code: null, stdout: '', stderr: why, output: why, timedOut: false })
})

test('a program in the background leaves the processor to others', async () => {
  const { child, ended } = startStoppable(
    node,
    ['-e', 'setTimeout(() => process.exit(os.getPriority() > 0 ? 5 : 0), 50)'],
    { inBackground: true },
  )
  // Drains the output, because a child's `close` event does not come while its output stays
  // unread.
  child?.stdout?.resume()
  expect((await ended).code).toBe(5)
})

test('a program is not started for a signal that has fired already', async () => {
  const start = vi.fn()
  const result = await runStoppable(node, [], { signal: AbortSignal.abort(), keep: 10 }, start)
  expect([result.code, start.mock.calls]).toEqual([null, []])
})

test.for([
  { how: 'its signal', deaf: false, timedOut: false },
  { how: 'its time limit', deaf: false, timedOut: true },
  { how: 'its signal, though it ignores the request', deaf: true, timedOut: false },
  { how: 'its signal, at once', deaf: true, timedOut: false, graceMs: 0 },
  { how: 'its signal, though a silent helper ignores the request', deaf: 'helper', timedOut: false },
])('a program is stopped by $how, with its helpers', async ({ deaf, timedOut, graceMs }) => {
  const folder = await mkdtemp(join(tmpdir(), 'pelmoria-stoppable-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const trace = join(folder, 'trace')
  // A handler for SIGTERM replaces the default ending, so the process lives on and prints `no` for
  // each request.
  const ignore = `process.on('SIGTERM', () => console.log('no'));`
  const helper = `${deaf ? ignore : ''}setInterval(() => fs.appendFileSync(${JSON.stringify(trace)}, '.'), 50)`
  // A helper that inherits the output holds the pipe open after the program has ended. With
  // `ignore` it does not, so the run can finish while the helper is still alive.
  const stdio = deaf === 'helper' ? 'ignore' : 'inherit'
  const script = `child_process.spawn(process.execPath, ['-e', ${JSON.stringify(helper)}], { stdio: '${stdio}' })
    ${deaf === true ? ignore : ''}setInterval(() => {}, 1000)`
  // Fakes just these two, so the time limit and the grace period pass on demand. `pause` comes
  // from `node:timers/promises` and keeps running in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const stopping = new AbortController()
  let refusals = ''
  const running = runStoppable(node, ['-e', script], {
    signal: stopping.signal,
    timeout: 60_000,
    keep: 100,
    graceMs,
    onStdout: (text) => {
      refusals += text
    },
  })
  // The file appears once the helper runs; stopping earlier would not test the helper.
  while (!existsSync(trace)) await pause(20)
  if (timedOut) vi.advanceTimersByTime(60_000)
  else stopping.abort()
  if (deaf && graceMs !== 0) {
    // A deaf program and its deaf helper each print one refusal, which proves that both got the
    // request. A silent helper cannot report, so the end of the program is awaited instead.
    if (deaf === 'helper') await running
    else while (refusals !== 'no\nno\n') await pause(20)
    // The helper must survive until the last millisecond of the 5000 ms grace period, and the next
    // step of 1 ms ends it.
    vi.advanceTimersByTime(4999)
    expect(await stillGrows(trace)).toBe(true)
    vi.advanceTimersByTime(1)
  }
  expect(await running).toMatchObject({ code: null, output: refusals, timedOut })
  vi.useRealTimers()
  expect(await stillGrows(trace)).toBe(false)
})

test('a stop does not wait for what has left the group and holds the output open', async () => {
  const escaped = `const child = child_process.spawn('sleep', ['30'], { stdio: 'inherit', detached: true })
    console.log(child.pid)
    setInterval(() => {}, 1000)`
  const stopping = new AbortController()
  const { stdout } = await runStoppable(node, ['-e', escaped], {
    signal: stopping.signal,
    graceMs: 0,
    onStdout: () => stopping.abort(),
  })
  // Ends the `sleep` that left the group. This call would throw if the process were gone, so it
  // also shows that the stop did not reach it.
  process.kill(Number(stdout))
})

test('finds only the worker stubs whose engine is gone', () => {
  // Puts the line break of the stub in the escaped form `\012`, so that each process stays on one
  // line of the list.
  const stub = ` -e ${WORKER_STUB.replace('\n', '\\012')}`
  const list = [
    `  101     1 /opt/bin/node${stub}  `,
    `  102     2 /opt/bin/node${stub}`,
    `  103     1 /opt/bin/nodemon${stub}`,
    `  104     1 /opt/bin/node -e setInterval(() => {}, 1000)`,
    `  105     1 node${stub}`,
  ]
  // 102 still has a parent other than process 1, 103 is a different program, and 104 runs a
  // different script.
  expect(stubOrphans(list.join('\n'))).toEqual([101, 105])
})
