/*
 * Runs real Node child processes through `startProgram` to check both ways of ending, by itself or
 * by force, and uses a throwing `start` function for a program that never comes to life.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { startProgram } from './start-program'

afterEach(() => {
  vi.useRealTimers()
})

const here = { cwd: process.cwd(), env: process.env }
const node = (script: string) => ({ command: process.execPath, args: ['-e', script] })

test('a program may end by itself, and is killed when it does not', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const ready = `setInterval(() => {}, 1000); console.log('{"method":"ready"}')`
  const polite = startProgram(node(`process.on('SIGTERM', () => process.exit(7)); ${ready}`), here)
  const deaf = startProgram(node(`process.on('SIGTERM', () => {}); ${ready}`), here)
  // Wait for both ready lines: they are printed after the SIGTERM handlers are set, and an earlier
  // signal would end even the polite program without code 7.
  await Promise.all(
    [polite, deaf].map((program) => new Promise<void>((done) => program.onNotification(() => done()))),
  )

  polite.end()
  expect(await polite.closed).toMatchObject({ code: 7 })
  deaf.end()
  // Passes the grace period of 1000 ms; a killed program has no exit code, hence null.
  await vi.advanceTimersByTimeAsync(1000)
  expect(await deaf.closed).toMatchObject({ code: null })
})

test('a program that cannot be started fails what it is asked', async () => {
  const tooLong = Object.assign(new Error('spawn E2BIG'), { code: 'E2BIG' })
  const program = startProgram(node(''), here, () => {
    throw tooLong
  })
  await expect(program.request('initialize')).rejects.toThrow('child stdin is closed')
  expect(await program.closed).toEqual({ code: null, stderrTail: '' })
  expect(program.startFailure).toBe('E2BIG')
})
