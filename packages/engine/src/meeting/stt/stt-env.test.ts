/*
 * Drives MeetingSttEnv through its installs and reads back the interpreter path, the error, the
 * log and the values of `installing`. setUp() gives each test its own root folder and takes the
 * step runner as an argument. Tests under withPython run at least some steps as real processes,
 * while the others replace the runner completely and decide the exit codes themselves.
 */
import { existsSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { writeUv } from '@pelmoria/stand-ins/python'
import { meetingSttScript } from '@pelmoria/stand-ins/speech'
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { testWith } from '../../../testing/test-with'
import { defaultStepRun, type StepRun } from '../../python-env'
import { MeetingSttEnv, STT_ENV_COPY } from './stt-env'

/**
 * The root has a Korean folder name, so non-ASCII paths pass through every step.
 */
const setUp = (uv: string | null, run: StepRun) => {
  const root = path.join(tempFolder(), '받아쓰기')
  const lines: string[] = []
  /** The value of `installing` at each change. */
  const changes: boolean[] = []
  const env: MeetingSttEnv = new MeetingSttEnv({
    root,
    script: meetingSttScript(),
    uv: async () => uv,
    onChange: () => changes.push(env.installing),
    log: (line) => lines.push(line),
    run,
  })
  return { env, root, lines, changes }
}

const withPython = testWith('python3', '/bin/sh')

withPython(
  'two calls share one install, which the real script confirms; other packages make it missing',
  async () => {
    const run = vi.fn(defaultStepRun())
    const { env, root, changes } = setUp(await writeUv(tempFolder()), run)
    // The second call finds the first one's promise and waits for it, and the third finds the
    // marker and returns early. That is why there is one true/false pair and three steps in all.
    await Promise.all([env.ensure(), env.ensure()])
    await env.ensure()
    const python = path.join(root, 'env/bin/python')
    expect([env.python(), env.error, changes]).toEqual([python, null, [true, false]])
    expect(run.mock.calls.map(([{ args }]) => args.join(' '))).toEqual([
      `venv --no-config --managed-python --python 3.12 --clear ${root}/env`,
      expect.stringMatching(/^pip install --no-config --python .+python( \S+==\S+){6}$/),
      `-I ${meetingSttScript()} --probe`,
    ])
    expect(existsSync(path.join(root, 'cache'))).toBe(false)

    // A marker with other packages is enough to make python() return null, even though the
    // environment folder is still there.
    writeFileSync(path.join(root, 'installed.json'), '{"packages":"faster-whisper==1.0.0"}')
    expect(env.python()).toBeNull()
    await env.ensure()
    expect(env.python()).toBe(python)
    writeFileSync(path.join(root, 'env/pyvenv.cfg'), 'home = C:\\Users\\kim\\python\r\n')
    expect(env.python()).toBeNull() // The environment was copied from another PC.
  },
)

withPython('an environment without the package fails the probe', async () => {
  // Only the pip step is faked as a success. The environment is really created and really probed,
  // so the import of the missing package ends the probe with code 1.
  const run: StepRun = async (step, options) =>
    step.args[0] === 'pip' ? { code: 0 } : defaultStepRun()(step, options)
  const { env, lines } = setUp(await writeUv(tempFolder()), run)
  await expect(env.ensure()).rejects.toThrow(STT_ENV_COPY.probe)
  expect(lines).toEqual([
    expect.stringMatching(/^\[meeting] stt env step failed: 받아쓰기 환경 확인 code=1 .*faster_whisper'$/),
  ])
})

test.for<[string | null, (number | null)[], string]>([
  [null, [], STT_ENV_COPY.noUv],
  ['uv', [null], 'Python 준비에 실패했어요 (code ?)'],
  ['uv', [0, 2], 'faster-whisper 받기에 실패했어요 (code 2)'],
  ['uv', [0, 0, 0], STT_ENV_COPY.probe],
])('uv %s with the codes %j and no ready line leaves it missing: %s', async ([uv, codes, error]) => {
  // '{ready' is not a complete JSON line. With the codes 0, 0, 0 all steps exit well, and the
  // probe still fails for want of a ready line.
  const { env, root } = setUp(uv, async (_, { onLine }) => {
    onLine('{ready')
    return { code: codes.shift() ?? null }
  })
  await expect(env.ensure()).rejects.toThrow(error)
  expect([env.error, env.installing, existsSync(path.join(root, 'installed.json'))]).toEqual([
    error,
    false,
    false,
  ])
})

test('stopping ends the step that runs, and starts no further one', async () => {
  // The fake step reports code 0 when aborted, so the exit code alone would look like success and
  // the next step would start.
  const run = vi.fn<StepRun>(
    (_, { signal }) =>
      new Promise((resolve) => signal?.addEventListener('abort', () => resolve({ code: 0 }))),
  )
  const { env } = setUp('uv', run)
  const failure = env.ensure().catch(() => 'failed')
  // The step must be running before stop(): a listener added to a signal that is already aborted
  // is not called, and the fake step would never end.
  await vi.waitFor(() => expect(run).toHaveBeenCalled())
  await env.stop()
  expect([await failure, run.mock.calls.length]).toEqual(['failed', 1])
})
