/*
 * Checks the environment filter on a plain object, and the running of a step with real child
 * processes of the current Node program. The helper `run` collects the reported lines and can
 * abort at the first one.
 */
import { expect, test } from 'vitest'
import { defaultStepRun, installEnv } from './step-run'

const run = async (cmd: string, args: string[], cancelAtFirstLine = false) => {
  const cancel = new AbortController()
  const lines: string[] = []
  const onLine = (line: string) => {
    lines.push(line)
    if (cancelAtFirstLine) cancel.abort()
  }
  const step = { label: 'step', cmd, args, env: { OWN: '값' } }
  return { ...(await defaultStepRun()(step, { signal: cancel.signal, onLine })), lines }
}

test("a step gets none of the person's Python settings", () => {
  const from = {
    PATH: '/bin',
    UV_SYSTEM_CERTS: '1',
    uv_index: 'x',
    PIP_USER: '1',
    PythonPath: 'x',
    CONDA_X: 'x',
    VIRTUAL_ENV: 'x',
    NO: undefined,
  }
  // toStrictEqual also fails on a key that is present with the value undefined, so NO must really
  // be gone.
  expect(installEnv(from, { UV_CACHE_DIR: 'own' })).toStrictEqual({
    ...{ PATH: '/bin', UV_SYSTEM_CERTS: '1' },
    UV_CACHE_DIR: 'own',
  })
})

test('a step reports the lines of both outputs that are not blank, and its exit code', async () => {
  const script = `process.stdout.write('10%  \\r20%\\r\\n \\n' + process.env.OWN); console.error('bad'); process.exitCode = 3`
  const { code, lines } = await run(process.execPath, ['-e', script])
  // Sorted, because stdout and stderr are separate pipes with no fixed order between them.
  expect([code, lines.sort()]).toEqual([3, ['10%', '20%', 'bad', '값']])
})

test('a step that cannot start, or is cancelled, has no code', async () => {
  expect(await run('no-such-program', [])).toEqual({ code: null, lines: [expect.stringContaining('ENOENT')] })
  // The timer keeps the process alive, so only the abort can end it.
  const endless = ['-e', 'console.log("on"); setInterval(() => {}, 1000)']
  expect(await run(process.execPath, endless, true)).toEqual({ code: null, lines: ['on'] })
})
