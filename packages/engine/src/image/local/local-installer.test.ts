import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import fsPromises from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { writeUv } from '@pelmoria/stand-ins/python'
import { expect, onTestFinished, test, vi } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { testWith } from '../../../testing/test-with'
import { defaultStepRun, type StepRun } from '../../python-env'
import { LocalInstaller } from './local-installer'

const WORKER = fileURLToPath(new URL('./worker/worker.py', import.meta.url))
const GIB = 2 ** 30

const setUp = (run: StepRun = defaultStepRun(), free?: number) => {
  const folder = path.join(tempFolder(), '그림')
  const steps = new Set<string | null>()
  const release = vi.fn(async () => {})
  const installer: LocalInstaller = new LocalInstaller({
    root: path.join(folder, 'worker'),
    modelsRoot: path.join(folder, 'models'),
    script: WORKER,
    // The Set keeps each step once, in order of first appearance. Its first entry is null, because
    // the change to the phase 'installing' is reported before step 1 is named.
    onChange: () => steps.add(installer.state.step),
    run,
    free: async () => free ?? null,
  })
  onTestFinished(() => installer.stop())
  const install = (uv = 'uv') =>
    installer.install({ uv, target: { device: 'cuda', torchBackend: 'cu130' } }, release)
  return {
    installer,
    install,
    steps,
    release,
    folder,
    on: (name: string) => path.join(folder, 'worker', name),
  }
}

testWith('python3', '/bin/sh')(
  'uv builds a runtime in which the real script loads; uninstalling removes it all',
  async () => {
    const run = vi.fn(defaultStepRun())
    const { installer, install, steps, release, folder, on } = setUp(run)
    expect(installer.installed()).toBeNull()
    const installing = install(await writeUv(tempFolder()))
    // The busy check throws synchronously, before a promise exists, so this needs a function and
    // toThrow instead of rejects.
    expect(() => install()).toThrow('로컬 워커를 설치하거나 지우는 중이에요')
    await installing
    expect(installer.installed()).toEqual({
      device: 'cpu', // as the worker reports it, not as it was planned
      torch: '2.14.1+stand.in',
      gpu: '',
      at: expect.any(Number),
      python: on('env/bin/python'),
    })
    expect(run.mock.calls.map(([{ args }]) => args.join(' '))).toEqual([
      `venv --no-config --managed-python --python 3.12 --clear ${on('env')}`,
      `pip install --no-config --python ${on('env/bin/python')} --torch-backend cu130 torch==2.14.1`,
      expect.stringMatching(/python diffusers==\S+ transformers==.+ pillow==[\d.]+$/),
      `-I ${WORKER} --probe --models ${path.join(folder, 'models')}`,
    ])
    expect([...steps]).toEqual([
      null,
      '1/4 Python 준비',
      '2/4 PyTorch 2.14.1 (CUDA) 받기',
      '3/4 diffusers 받기',
      '4/4 워커 확인',
    ])
    expect(installer.state).toMatchObject({ phase: 'idle', error: null })
    // In the last step, lines that parse to a JSON object are taken as answers of the worker and
    // bypass the log, so the last line of pip stays at the end.
    expect(installer.state.log.at(-1)).toBe(' + pillow==13.0.0') // without the JSON of the probe
    expect(existsSync(on('cache'))).toBe(false)

    writeFileSync(on('installed.json'), '{"device":"tpu"}')
    await installer.uninstall(release)
    // Two releases: one for the installation and one for the removal. The refused second install
    // threw before it reached its own.
    expect([existsSync(on('')), release.mock.calls.length, installer.installed()]).toEqual([false, 2, null])
  },
)

const ready = (type = 'ready') => `{"type":"${type}","device":"mps","torch":"2"}`

// The codes are handed out one per step, and null stands for a process without an exit code. With
// [0, 0, 2] the third of four steps fails. With [0, 0, 0, 1] the worker did report 'ready', but
// its exit code still decides.
test.for<[string, (number | null)[], string, string]>([
  ['the first step cannot start', [null], '', 'Python 준비에 실패했어요 (code ?)'],
  ['a step fails', [0, 0, 2], '', 'diffusers 받기에 실패했어요 (code 2)'],
  [
    'the worker ends with an error',
    [0, 0, 0, 1],
    ready(),
    '설치는 끝났지만 워커가 torch를 불러오지 못했어요',
  ],
  ['the worker is not ready', [0, 0, 0, 0], ready('fatal'), '설치는 끝났지만'],
])('nothing counts as installed when %s', async ([, codes, line, error]) => {
  const { installer, install, on } = setUp(async (_, { onLine }) => {
    onLine(line)
    return { code: codes.shift() ?? null }
  })
  await expect(install()).rejects.toThrow(error)
  expect([installer.state.error, installer.state.phase, existsSync(on('installed.json'))]).toEqual([
    expect.stringContaining(error),
    'idle',
    false,
  ])
})

test('cancelling ends the step that runs; a cancel before anything was touched leaves the old runtime', async () => {
  // Resolves with code 0 on abort, so the installer has to look at the signal before the exit
  // code. Otherwise a cancelled step would pass for a finished one and the next would start.
  const run = vi.fn<StepRun>(
    (_, { signal }) =>
      new Promise((resolve) => signal?.addEventListener('abort', () => resolve({ code: 0 }))),
  )
  const { installer, install, release, on } = setUp(run)
  const first = install().catch((error) => error.message)
  await vi.waitFor(() => expect(run).toHaveBeenCalled())
  installer.cancel()
  expect([await first, installer.state.error, run.mock.calls.length]).toEqual([
    '설치를 멈췄어요',
    '설치를 멈췄어요',
    1,
  ])

  writeFileSync(on('installed.json'), '{}')
  // Cancels from within `release`, which runs before the installer deletes the old record. This
  // works because the new AbortController is in place before the work starts.
  release.mockImplementation(async () => installer.cancel())
  await expect(install()).rejects.toThrow('설치를 멈췄어요')
  expect(existsSync(on('installed.json'))).toBe(true)
})

test('a runtime whose download cache cannot be deleted is installed all the same', async () => {
  const { installer, install, on } = setUp(async (_, { onLine }) => {
    onLine(ready())
    return { code: 0 }
  })
  const rm = vi.spyOn(fsPromises, 'rm')
  const restore = () => {
    rm.mockRestore()
    syncBuiltinESMExports()
  }
  onTestFinished(restore)
  // Other paths are neither deleted nor refused, so the cache is the one removal that fails.
  rm.mockImplementation(async (file) => {
    if (file === on('cache')) throw new Error('EBUSY')
  })
  // The installer imports `rm` by name. Such a binding follows a change of the module object after
  // this call, and the same holds for the restore above.
  syncBuiltinESMExports()
  await install()
  expect(installer.state).toMatchObject({ error: null, log: expect.arrayContaining(['EBUSY']) })
  expect(JSON.parse(readFileSync(on('installed.json'), 'utf8'))).toMatchObject({ device: 'mps', torch: '2' })
})

// 2 GiB must stay free beyond the 7 GiB of the runtime. One byte under 9 GiB is refused and shown
// as 8GB, since free space is rounded down; exactly 9 GiB passes.
test.for([
  [7 * GIB + 2 * GIB - 1, '디스크 공간이 모자라요 · 약 9GB가 필요한데 8GB 남았어요'],
  [9 * GIB, null],
])('with %i bytes free the runtime is blocked by %j', async ([free, why]) => {
  const { installer } = setUp(undefined, Number(free))
  expect(await installer.blocked(7 * GIB)).toBe(why)
})
