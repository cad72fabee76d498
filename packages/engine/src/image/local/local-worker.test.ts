import { execFileSync } from 'node:child_process'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { writePythonEnv } from '@pelmoria/stand-ins/python'
import { expect, onTestFinished, vi } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { testWith } from '../../../testing/test-with'
import { decode } from '../media/decode'
import { LocalWorker, type LocalWorkerDeps, type WorkerJob } from './local-worker'
import { WORKER_COPY } from './texts'

const withPython = testWith('python3')
const WORKER = fileURLToPath(new URL('./worker/worker.py', import.meta.url))
/**
 * A signal that is not aborted, for jobs that no test means to cancel.
 */
const never = new AbortController().signal
/**
 * Listed by name so that a test can build an environment that lacks one of them.
 */
const PACKAGES = ['accelerate', 'diffusers', 'torch', 'transformers']

/** A worker with the model "small" in its folder. */
const setUp = (deps: Partial<LocalWorkerDeps>) => {
  const folder = path.join(tempFolder(), '그림')
  const modelsRoot = path.join(folder, 'models')
  mkdirSync(path.join(modelsRoot, 'small'), { recursive: true })
  writeFileSync(path.join(modelsRoot, 'small/model_index.json'), '{}')
  const states: string[] = []
  const log = vi.fn()
  const worker = new LocalWorker({
    python: () => 'python3',
    script: WORKER,
    modelsRoot,
    scratch: path.join(folder, 'scratch'),
    onState: (state) => states.push(state),
    log,
    ...deps,
  })
  onTestFinished(() => worker.halt())
  const job = (prompt: string, changes: Partial<WorkerJob> = {}): WorkerJob => ({
    model: { dir: path.join(modelsRoot, 'small'), dtype: 'fp16', vram_gb: 4, guidance: 7.5 },
    ...{ prompt, width: 48, height: 32, steps: 3, seed: 7, n: 1 },
    ...changes,
  })
  const make = (prompt: string, changes?: Partial<WorkerJob>) => worker.generate(job(prompt, changes), never)
  return { worker, states, log, job, make }
}

/** Runs these lines of Python instead of the worker script. `say` writes a message, `hear` reads a request. */
const scripted = (source: string, deps: Partial<LocalWorkerDeps> = {}) => {
  // The helpers flush each message, since Python holds back output to a pipe until its buffer
  // fills. The scripts can name their jobs in advance because a LocalWorker numbers them j1, j2
  // and so on.
  const script = path.join(tempFolder(), 'script.py')
  const helpers = `import json, os, sys, time
def say(type, **rest): print(json.dumps(dict(rest, type=type)), flush=True)
def hear(): return json.loads(input())`
  writeFileSync(script, `${helpers}\n${source}`)
  return setUp({ script, ...deps })
}

withPython(
  'the real script draws one job after the other, and the same seed gives the same picture',
  async () => {
    const python = await writePythonEnv(path.join(tempFolder(), 'env'), PACKAGES)
    const { worker, states, job, make } = setUp({ python: () => python })
    const onProgress = vi.fn()
    // All five jobs are queued at once. Two pictures from seed 7 use seeds 7 and 8, so the second
    // equals the one picture of the next job. Seed 0 asks for a random seed, so the last two jobs
    // differ despite equal requests.
    const [two, again, other, ...chance] = await Promise.all([
      worker.generate(job('고양이', { n: 2 }), never, onProgress),
      make('고양이', { seed: 8 }),
      make('강아지'),
      make('고양이', { seed: 0 }),
      make('고양이', { seed: 0 }),
    ])
    expect(decode(two[0] as never)).toMatchObject({ width: 48, height: 32 })
    const [first, second] = two.map(({ data }) => data)
    expect(again).toEqual([{ mediaType: 'image/png', data: second }])
    // Two pictures of the first job, one of another prompt and two random ones: five different
    // contents.
    expect(
      new Set([first, second, ...[other, ...chance].map((made) => made[0]?.data)].map(String)).size,
    ).toBe(5)
    // Images and steps both count from 1, which gives 2 x 3 = 6 calls.
    const steps = [1, 2].flatMap((image) => [1, 2, 3].map((step) => [{ image, step, steps: 3 }]))
    expect(onProgress.mock.calls).toEqual(steps)
    // One child does all the jobs. While others wait, the state stays 'busy' and does not pass
    // through 'ready'.
    expect(states).toEqual(['starting', 'busy', 'ready'])
  },
)

withPython('a failed or cancelled job says why and leaves the worker to the next one', async () => {
  const python = await writePythonEnv(path.join(tempFolder(), 'env'), PACKAGES)
  const { worker, job, make, log } = setUp({ python: () => python })
  const model = job('').model
  // An existing folder, but outside `modelsRoot`. The script refuses it before it tries to load
  // anything.
  const elsewhere = { ...model, dir: tempFolder() }
  const failures = [
    make('oom'),
    make('broken'),
    make('', { model: { ...model, dir: path.join(model.dir, 'none') } }),
    make('', { model: elsewhere }),
    make('', { n: 0 }),
  ].map((made) => made.catch((error) => error.message))
  expect(await Promise.all(failures)).toEqual([
    WORKER_COPY.oom,
    '로컬 워커에서 오류가 났어요 · ValueError: broken',
    expect.stringMatching(/^모델을 불러오지 못했어요 · OSError: no file named model_index\.json/),
    expect.stringMatching(/^로컬 워커가 요청을 받지 않았어요 · BadRequest: the model lies outside/),
    expect.stringMatching(/^로컬 워커가 요청을 받지 않았어요/),
  ])

  const cancel = new AbortController()
  // Cancels at the first progress message. One call in total shows that later steps of the job are
  // no longer reported, and the empty log that the child survived.
  const onProgress = vi.fn(() => cancel.abort())
  const running = worker.generate(job('slow', { steps: 50 }), cancel.signal, onProgress)
  // Shares the signal with the running job and is cancelled while it still waits in the queue. The
  // job behind both must run as usual.
  const waiting = worker.generate(job('slow', { steps: 50 }), cancel.signal)
  const next = make('다음')
  await expect(running).rejects.toThrow(/^cancelled$/)
  await expect(waiting).rejects.toThrow(/^cancelled$/)
  expect(await next).toHaveLength(1)
  expect([onProgress.mock.calls.length, log.mock.calls]).toEqual([1, []])
  await expect(worker.generate(job(''), cancel.signal)).rejects.toThrow(/^cancelled$/)
})

/**
 * Simulates GPUs with this much memory, and a model of several parts. Returns the device that each part was loaded on.
 */
const onGpus = (gib: readonly number[], broken = false) => {
  // A fake part of n GiB has n * 2**29 elements of 2 bytes. The leading None is a component
  // without weights, which the script has to skip. `run_path` loads the script under a name other
  // than `__main__` and returns its globals, so `send` and `Device` can be used without starting
  // its main part. The three placement methods write a message instead of moving anything.
  const source = `import json, runpy
from types import SimpleNamespace as Fake
class Module:
    def __init__(self, gib): self.weight = Fake(numel=lambda: gib * 2**29, element_size=lambda: 2)
    def parameters(self): return [self.weight]
def ones(count, device):
    if ${broken ? 'True' : 'False'}: raise RuntimeError('no kernel image is available')
    return Fake(sum=lambda: count)
gpus = [Fake(name='small', total_memory=8 * 2**30), Fake(name='large', total_memory=24 * 2**30)]
cuda = Fake(
    is_available=lambda: True, device_count=lambda: 2, get_device_properties=lambda index: gpus[index],
    mem_get_info=lambda place: (gpus[int(place[-1])].total_memory, 0))
torch = Fake(cuda=cuda, ones=ones, nn=Fake(Module=Module))
worker = runpy.run_path(${JSON.stringify(WORKER)})
pipeline = Fake(components=dict(enumerate([None, *map(Module, ${JSON.stringify(gib)})])))
pipeline.to = lambda place: worker['send'](whole=place)
pipeline.enable_model_cpu_offload = lambda device: worker['send'](parts=device)
pipeline.enable_sequential_cpu_offload = lambda device: worker['send'](layers=device)
worker['Device'](torch).take(pipeline)`
  // The whole output must be one JSON value, so parsing also fails if no placement method was
  // called, or more than one.
  return JSON.parse(
    execFileSync('python3', ['-c', source], { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] }),
  )
}

// The larger GPU has 24 GiB free. 12 + 8 = 20 fits as a whole. 22 + 9 = 31 does not, but the
// largest part does, so parts take turns. A part of 24 would leave no room to work in, so even its
// layers are moved one by one. In the last case the GPU fails a trial computation, and the CPU is
// used although 2 GiB would fit.
withPython.for<[number[], object, boolean?]>([
  [[12, 8], { whole: 'cuda:1' }],
  [[22, 9], { parts: 'cuda:1' }],
  [[24, 9], { layers: 'cuda:1' }],
  [[2], { whole: 'cpu' }, true],
])('a model with parts of %j GiB goes to the larger GPU as %j', ([gib, place, broken]) => {
  expect(onGpus(gib, broken)).toEqual(place)
})

withPython('a broken environment says so, and its end is logged', async () => {
  const python = await writePythonEnv(path.join(tempFolder(), 'env'), ['accelerate', 'torch', 'transformers'])
  const { worker, make, log } = setUp({ python: () => python })
  const both = [make(''), make('')].map((made) => made.catch((error) => error.message))
  expect(await Promise.all(both)).toEqual([WORKER_COPY.import, WORKER_COPY.import])
  const stderr = expect.stringContaining("No module named 'diffusers'")
  // Both jobs fail with the same child, so its exit is logged once and not once per job.
  expect(log.mock.calls).toEqual([['image.local.worker.exited', { code: 1, stderr }]])
  expect(worker.state).toBe('stopped')
})

/**
 * The signature alone is enough to pass as a PNG here. As latin1, \x89 stays one byte; UTF-8 would
 * turn it into two.
 */
const PNG = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1')
const PICTURE = `say('image', id='j1', data='${PNG.toString('base64')}')`

withPython('what is no message is ignored, and a picture that is no PNG is dropped', async () => {
  // The progress bar is no JSON, while [1] and null are JSON but no objects. Messages for the
  // unknown job j9 must not end j1. The second job gets nothing but a picture that is dropped, so
  // it ends without one. The last `hear()` keeps the child running after its final message.
  const { make } = scripted(`say('ready'); hear(); say('started', id='j1')
print('  50%|#####     |\\n[1]\\nnull', flush=True)
say('image', id='j1', data='/9j/4AAQSkZJRg=='); say('image', id='j9', data=1); say('done', id='j9')
${PICTURE}; say('done', id='j1')
hear(); say('image', id='j2', data='/9j/4AAQSkZJRg=='); say('done', id='j2'); hear()`)
  expect(await make('')).toEqual([{ mediaType: 'image/png', data: PNG }])
  await expect(make('')).rejects.toThrow(WORKER_COPY.noImage)
})

withPython('the child sees only what it needs of the environment, and a fresh home', async () => {
  vi.stubEnv('SOME_KEY', 'secret')
  onTestFinished(() => void vi.unstubAllEnvs())
  // The script returns what it sees as the text of an error, the simplest way to get it into the
  // test. `realpath` is needed because the working directory is reported with symbolic links
  // resolved. The final 1 says that Python runs in isolated mode.
  const { make } = scripted(`say('ready'); hear()
env = [os.environ.get(name) for name in ('SOME_KEY', 'HF_HUB_OFFLINE', 'TRANSFORMERS_OFFLINE')]
home = os.environ['HOME']
say('error', id='j1', message=str(env + [os.getcwd() == os.path.realpath(home), os.listdir(home), sys.flags.isolated]))`)
  await expect(make('')).rejects.toThrow("[None, '1', '1', True, [], 1]")
})

// 'code 3' is the child's own exit code; 'code ?' means that a signal ended it, which leaves no
// code. A 'fatal' message takes precedence over the exit code in the error. The short limits make
// the two timeouts happen within the test.
withPython.for<[string, string, Partial<LocalWorkerDeps>, string]>([
  ['dies', "say('ready'); hear(); sys.exit(3)", {}, '로컬 워커가 멈췄어요 (code 3)'],
  ['dies of a known reason', "say('fatal', code='x', message='가' * 301); sys.exit(1)", {}, '가'.repeat(300)],
  ['never gets ready', 'time.sleep(60)', { startMs: 100 }, WORKER_COPY.startTimeout],
  [
    'never finishes',
    "say('ready'); say('started', id='j1'); time.sleep(60)",
    { jobMs: 100 },
    WORKER_COPY.jobTimeout,
  ],
  [
    'writes without end',
    // The process goes on after its output was closed, so only a kill ends it.
    `say('ready')
try: [sys.stdout.write('x' * 2**20) for _ in range(60)]
except OSError: time.sleep(60)`,
    {},
    '로컬 워커가 멈췄어요 (code ?)',
  ],
  ['is missing', '', { python: () => '/no/python' }, 'ENOENT'],
  ['is not installed', '', { python: () => null }, WORKER_COPY.notInstalled],
])('a worker that %s fails the job', async ([, source, deps, error]) => {
  const { worker, make } = scripted(source, deps)
  await expect(make('')).rejects.toThrow(error)
  // Polled, since the job may be rejected before the child is gone.
  await vi.waitFor(() => expect(worker.state).toBe('stopped'))
})

withPython('a cancelled job that goes on is killed, which the jobs behind it hear', async () => {
  const source = "say('ready'); hear(); say('started', id='j1'); say('progress', id='j1'); time.sleep(60)"
  const { worker, job, make, log } = scripted(source, { graceMs: 100 })
  const cancel = new AbortController()
  // The first job is cancelled by its own progress message, but the script sleeps on. After 100 ms
  // of grace the child is killed, and the second job, which nobody cancelled, fails with it.
  const jobs = [worker.generate(job(''), cancel.signal, () => cancel.abort()), make('')]
  expect(await Promise.all(jobs.map((made) => made.catch((error) => error.message)))).toEqual([
    'cancelled',
    '로컬 워커가 멈췄어요 (code ?)',
  ])
  expect(log).toHaveBeenCalledTimes(1)
})

withPython('an idle child ends, and the next job starts another', async () => {
  // The script reads the id from the request, because the numbering goes on across children: the
  // second child gets j2. For the same reason the fixed 'j1' in PICTURE is replaced by the
  // variable.
  const { worker, make, log, states } = scripted(
    `say('ready'); job = hear()['id']
say('started', id=job); ${PICTURE.replace("'j1'", 'job')}; say('done', id=job); hear()`,
    { idleMs: 50 },
  )
  for (let round = 0; round < 2; round++) {
    await make('')
    // The next round has to wait for this, or its job could still reach the old child.
    await vi.waitFor(() => expect(worker.state).toBe('stopped'))
  }
  // Each round runs through all four states. The log stays empty because an end after idling is
  // expected.
  expect([states, log.mock.calls]).toEqual([
    Array(2).fill(['starting', 'busy', 'ready', 'stopped']).flat(),
    [],
  ])
})

withPython('halting waits for a child that will not end, until it was killed', async () => {
  const pidFile = path.join(tempFolder(), 'pid')
  const { worker, make } =
    scripted(`open(${JSON.stringify(pidFile)}, 'w').write(str(os.getpid())); say('ready')
while True: time.sleep(60)`)
  const failure = make('').catch((error) => error.message)
  // The script writes its pid before it says 'ready', so the file is there once the worker is
  // busy.
  await vi.waitFor(() => expect(worker.state).toBe('busy'))
  await worker.halt()
  expect(await failure).toBe('로컬 워커가 멈췄어요 (code ?)')
  // Signal 0 delivers nothing and just checks that the process exists. ESRCH means it is gone, so
  // `halt` did not settle before the kill took effect.
  expect(() => process.kill(Number(readFileSync(pidFile, 'utf8')), 0)).toThrow('ESRCH')
  // Halting a stopped worker has to settle too, with no child left to wait for.
  await worker.halt()
})
