import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { stillGrows } from '../testing/still-grows'
import { runInstaller } from './run-installer'
import { runProcess } from './run-process'
import { stubOrphans, WORKER_STUB } from './stub-orphans'

const node = process.execPath

test('gives the exit code and output, with letters that arrive in two halves', async () => {
  const script = `
    const [a, b] = [Buffer.from('한글').subarray(0, 4), Buffer.from('한글').subarray(4)]
    process.stdout.write(a)
    setTimeout(() => { process.stdout.write(b); console.error('why'); process.exitCode = 3 }, 50)`
  expect(await runProcess(node, ['-e', script])).toEqual({ code: 3, stdout: '한글', stderr: 'why\n' })
})

test('fails only when a program cannot start', async () => {
  await expect(runProcess('pelmoria-no-such-program', [])).rejects.toThrow('ENOENT')
  const ended = await runProcess(node, ['-e', 'setInterval(() => {}, 1000)'], { timeout: 200 })
  expect(ended.code).toBeNull()
})

test('an installer that cannot start says why instead of failing', async () => {
  const result = await runInstaller('pelmoria-no-such-program', [], { timeLimit: 60_000 })
  expect(result).toEqual({ code: null, stdout: '', stderr: expect.stringContaining('ENOENT') })
})

test.for([
  { how: 'when its time is up', timeLimit: 800, last: '\ntoo slow' },
  { how: 'when it is stopped', stopAfter: 800, last: '' },
])('an installer that hangs is ended with its helpers $how', async ({ timeLimit, stopAfter, last }) => {
  const folder = await mkdtemp(join(tmpdir(), 'pelmoria-installer-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const trace = join(folder, 'trace')
  const helper = `setInterval(() => fs.appendFileSync(${JSON.stringify(trace)}, '.'), 50)`
  const script = `
    fs.writeFileSync(${JSON.stringify(trace)}, '')
    child_process.spawn(process.execPath, ['-e', ${JSON.stringify(helper)}])
    console.error('working')
    setInterval(() => {}, 1000)`
  const result = await runInstaller(node, ['-e', script], {
    timeLimit,
    timedOut: 'too slow',
    signal: stopAfter ? AbortSignal.timeout(stopAfter) : undefined,
  })
  expect(result).toEqual({ code: null, stdout: '', stderr: `working\n${last}` })
  expect(await stillGrows(trace)).toBe(false)
})

test('finds only the worker stubs whose engine is gone', () => {
  const stub = ` -e ${WORKER_STUB.replace('\n', '\\012')}`
  const list = [
    `  101     1 /opt/bin/node${stub}  `,
    `  102     2 /opt/bin/node${stub}`,
    `  103     1 /opt/bin/nodemon${stub}`,
    `  104     1 /opt/bin/node -e setInterval(() => {}, 1000)`,
    `  105     1 node${stub}`,
  ]
  expect(stubOrphans(list.join('\n'))).toEqual([101, 105])
})
