/*
 * Runs real Node processes with secrets and checks their output, their temporary files and how
 * they are stopped. Time limits follow a fake clock, while the processes live in real time. So a
 * test first waits for a sign of life in the file `beat`, then advances the clock, and finally
 * checks the result or whether `beat` still grows.
 */
import { existsSync, readdirSync } from 'node:fs'
import path from 'node:path'
import type { SecretValue } from '@pelmoria/contract'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { FakeClock } from '../../../testing/fake-clock'
import { stillGrows } from '../../../testing/still-grows'
import { tempFolder } from '../../../testing/temp-db'
import { VAULT_STORE_COPY } from '../texts'
import { type RunRequest, runWithSecrets } from './run-with-secrets'

/**
 * The Korean letters take three bytes each in UTF-8, so output can be cut inside one.
 */
const PASSWORD: SecretValue = { name: 'mail', field: 'password', type: 'text', value: '비밀-pass-word' }
const KEY_FILE: SecretValue = { name: 'shop', field: 'KEY_FILE', type: 'file', value: 'AAEC/w==' }

const start = (script: string, request: Partial<RunRequest> = {}) => {
  const cwd = tempFolder()
  const tmpRoot = path.join(cwd, 'tmp')
  const clock = new FakeClock()
  const args = ['-e', script]
  const run = {
    program: process.execPath,
    args,
    cwd,
    tmpRoot,
    fields: [PASSWORD],
    scanFor: [],
    timeoutSec: 9,
  }
  const result = runWithSecrets({ ...run, ...request }, clock)
  // Lets timers that are still pending fire after the test, so that no process outlives it because
  // the fake clock stands still.
  onTestFinished(() => clock.advance(60_000))
  const beat = path.join(cwd, 'beat')
  const untilFirstBeat = () => vi.waitUntil(() => existsSync(beat), 15_000)
  return { result, clock, tmpRoot, beat, untilFirstBeat }
}

const BEAT = `setInterval(() => fs.appendFileSync('beat', '.'), 10);`
const STUBBORN = `process.on('SIGTERM', () => {}); ${BEAT}`
/**
 * `unref` lets the parent exit while its child lives on. With `inherit` the child also keeps the
 * parent's output open; with `ignore` it does not.
 */
const codeThatStarts = (script: string, stdio: string) =>
  `child_process.spawn(process.execPath, ['-e', ${JSON.stringify(script)}], { stdio: '${stdio}' }).unref();`

// Four bytes are the first letter and one byte of the second. The rest follows 50 ms later, and
// the marker must still replace the whole value. The other stream prints the value as hex, which
// is hidden too.
test('its own fields are hidden in both streams, also when cut within a letter', async () => {
  const { result, tmpRoot } = start(`
    const bytes = Buffer.from(process.env.VAULT_PASSWORD)
    console.error(bytes.toString('hex'))
    process.stdout.write(bytes.subarray(0, 4))
    setTimeout(() => process.stdout.write(bytes.subarray(4)), 50)
    process.exitCode = 3`)
  const marker = '[비밀:mail.password]'
  expect(await result).toStrictEqual({ exit: 3, stdout: marker, stderr: `${marker}\n`, redacted: 2 })
  expect(existsSync(tmpRoot)).toBe(false)
})

test('only the end of a long output is kept', async () => {
  const { stdout } = await start(`process.stdout.write('a'.repeat(99999) + 'z')`).result
  // The limit is 65,536 characters, so 65,535 of the 99,999 letters remain before the `z`.
  expect(stdout).toBe(`${'a'.repeat(65535)}z`)
})

test('a file field is a private file that lasts as long as the run', async () => {
  const { result, tmpRoot } = start(
    `const file = process.env.KEY_FILE
    console.log(JSON.stringify([[...fs.readFileSync(file)], fs.statSync(file).mode & 0o77]))`,
    { fields: [KEY_FILE] },
  )
  const [bytes, othersMay] = JSON.parse((await result).stdout)
  expect(bytes).toEqual([0, 1, 2, 255])
  // The mask keeps the permission bits of group and others; with mode 0o600 none are left.
  if (process.platform !== 'win32') expect(othersMay).toBe(0)
  expect(readdirSync(tmpRoot)).toEqual([])
})

test('a key of several lines has the end of its last line, a short one is as it was stored', async () => {
  // The first value has 8 + 1 + 8 = 17 characters and gets a line break, which makes 18. The
  // script prints lengths because the values themselves would be hidden.
  const fields = ['a-b-c-d-\ne-f-g-h-', 'a-b-c-d-'].map((value, n) => ({
    ...PASSWORD,
    field: `K${n}`,
    value,
  }))
  const { result } = start('console.log([process.env.K0, process.env.K1].map((key) => key.length))', {
    fields,
  })
  expect((await result).stdout).toBe('[ 18, 8 ]\n')
})

test('a file field that cannot be written fails the run and leaves nothing', async () => {
  // Both fields have the same name and thus the same path. The second write refuses to overwrite
  // the first file, which must then be removed as well.
  const { result, tmpRoot } = start('', { fields: [KEY_FILE, KEY_FILE] })
  await expect(result).rejects.toThrow('EEXIST')
  expect(readdirSync(tmpRoot)).toEqual([])
})

test('a large file that was lost or damaged fails the run, which never gets an empty one', async () => {
  const { result } = start('', { fields: [{ ...KEY_FILE, value: '' }] })
  await expect(result).rejects.toThrow(VAULT_STORE_COPY.corrupt)
})

// The three fail at different points: the program is missing, Node refuses an argument with a null
// character, or the run is cancelled before the start. All resolve with the code in `signal`
// instead of rejecting.
test.each([
  ['ENOENT', { program: path.resolve('no-such-program') }],
  ['ERR_INVALID_ARG_VALUE', { args: ['\0'] }],
  ['ABORT_ERR', { signal: AbortSignal.abort() }],
])('a program that does not start ends with %s', async (signal, request) => {
  const { result, clock } = start('console.log(1)', request)
  expect(await result).toEqual({ exit: null, signal, stdout: '', stderr: '', redacted: 0 })
  expect(clock.waiting).toBe(0)
})

describe.skipIf(process.platform === 'win32')('stopping', () => {
  test('a cancelled run is not marked as timed out', async () => {
    const cancel = new AbortController()
    const { result, clock, untilFirstBeat } = start(BEAT, { signal: cancel.signal })
    await untilFirstBeat()
    cancel.abort()
    expect(await result).toEqual({ exit: null, signal: 'SIGTERM', stdout: '', stderr: '', redacted: 0 })
    expect(clock.waiting).toBe(0)
  })

  test('a program that ignores SIGTERM is killed 5 s after its time is up', async () => {
    const { result, clock, beat, untilFirstBeat } = start(STUBBORN)
    await untilFirstBeat()
    // SIGTERM is due at 9,000 ms and SIGKILL at 14,000 ms, so one millisecond earlier the program
    // must still be writing.
    await clock.advance(13_999)
    await vi.waitUntil(() => stillGrows(beat), 15_000)
    await clock.advance(1)
    expect(await result).toMatchObject({ exit: null, signal: 'SIGKILL', timedOut: true })
  })

  test('so is its child, although the run has finished by then', async () => {
    // The parent ends at SIGTERM, but its child ignores the signal. Since the child does not hold
    // the output open, the result need not wait for it.
    const { result, clock, beat, untilFirstBeat } = start(
      `${codeThatStarts(STUBBORN, 'ignore')} setInterval(() => {}, 99)`,
    )
    await untilFirstBeat()
    await clock.advance(9000)
    expect(await result).toMatchObject({ signal: 'SIGTERM', timedOut: true })
    await clock.advance(5000)
    await vi.waitUntil(async () => !(await stillGrows(beat)), 5000)
  })

  test('a process left behind with the output open delays the result by 2 s and is ended', async () => {
    const { result, clock, beat, untilFirstBeat } = start(
      `${codeThatStarts(BEAT, 'inherit')} console.log('done')`,
    )
    await untilFirstBeat()
    // The clock may move only once the delay after the program's exit has been set, so wait until
    // a second timer is pending.
    await vi.waitUntil(() => clock.waiting === 2, 15_000)
    await clock.advance(2000)
    expect(await result).toEqual({ exit: 0, stdout: 'done\n', stderr: '', redacted: 0 })
    await vi.waitUntil(async () => !(await stillGrows(beat)), 5000)
  })
})
