/*
 * Runs WhisperProcess against real child processes: either the speech-to-text script, or a few
 * lines of Python that imitate its replies. start() builds the process and has it killed when the
 * test ends; scripted() writes the small script and passes it to start(). The tests follow
 * requests to their answers, match answers by id, and end the child early. The last test needs no
 * child and checks only how samples are encoded.
 */
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { conversation, meetingSttScript, wavOf, writeSttEnv } from '@pelmoria/stand-ins/speech'
import { expect, onTestFinished, test, vi } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { testWith } from '../../../testing/test-with'
import { type WhisperOptions, WhisperProcess } from './whisper-process'
import { requestOf } from './whisper-wire'

const withPython = testWith('python3')
/**
 * Has neither `wav` nor `pcm`, so the request carries zero samples.
 */
const EMPTY = { offsetSec: 0, words: false }

const start = (folder: string, options: Partial<WhisperOptions>) => {
  const whisper = new WhisperProcess({
    python: 'python3',
    script: meetingSttScript(),
    modelDir: folder,
    threads: 1,
    scratch: path.join(folder, 'scratch'),
    ...options,
  })
  onTestFinished(() => whisper.kill())
  return whisper
}

/** A child that runs these lines of Python in place of the script. */
const scripted = (source: string) => {
  // The script gets a say() that prints one JSON object per line. It flushes each time, because
  // Python buffers output that goes to a pipe.
  const folder = tempFolder()
  const script = path.join(folder, 'script.py')
  writeFileSync(
    script,
    `import json, os, sys\ndef say(**line): print(json.dumps(line), flush=True)\n${source}`,
  )
  return start(folder, { script })
}

withPython(
  'the real script transcribes a long file in parts, and samples, whatever the code page of the system',
  async () => {
    const folder = tempFolder()
    const python = await writeSttEnv(folder)
    const wav = path.join(folder, '김민준 회의.wav')
    writeFileSync(
      wav,
      wavOf(
        conversation([
          ['low', 1, 2],
          ['high', 599.25, 601.25],
        ]),
      ),
    )
    // The folder has no model.bin yet, so the child ends before it is ready. The error holds the
    // exit code and the last lines of stderr.
    await expect(start(folder, { python }).whenReady()).rejects.toThrow(
      /^whisper_exited:1 .+ \| RuntimeError: Unable to open/,
    )

    // Give Python's text streams the encoding of a Windows system without UTF-8.
    const script = path.join(folder, 'code-page.py')
    // The streams are switched before the script runs in the same process. The Korean path in the
    // request and the Korean text in the answers must survive this.
    const setUp =
      "import runpy, sys\nfor stream in sys.stdin, sys.stdout: stream.reconfigure(encoding='cp1252')"
    writeFileSync(
      script,
      `${setUp}\nrunpy.run_path(${JSON.stringify(meetingSttScript())}, run_name='__main__')`,
    )
    writeFileSync(path.join(folder, 'model.bin'), '')
    const whisper = start(folder, { python, script })
    const onProgress = vi.fn()
    // All four requests are open at once on one child. The missing file rejects only its own
    // request, and an offset of 60 moves the voice at 1 to 2 seconds to 61 to 62.
    const answers = await Promise.all([
      whisper.transcribe({ wav, offsetSec: 0, words: true }, onProgress),
      whisper.transcribe({ wav: `${wav}.gone`, ...EMPTY }).catch(String),
      whisper.transcribe({ pcm: conversation([['high', 1, 2]]), offsetSec: 60, words: false }),
      whisper.transcribe(EMPTY),
    ])
    // The second voice lasts from 599.25 to 601.25 and comes back as two segments that meet at
    // 600.25, with no time lost or doubled.
    expect(answers).toEqual([
      [
        { start: 1, end: 2, text: '가', words: [[1, 2, ' 가']] },
        { start: 599.25, end: 600.25, text: '나', words: [[599.25, 600.25, ' 나']] },
        { start: 600.25, end: 601.25, text: '나', words: [[600.25, 601.25, ' 나']] },
      ],
      expect.stringMatching(/FileNotFoundError.+김민준/),
      [{ start: 61, end: 62, text: '나' }],
      [],
    ])
    expect(onProgress.mock.calls).toEqual([
      [2, 602.25],
      [600.25, 602.25],
      [601.25, 602.25],
    ])
  },
)

withPython('answers are matched by id, and what is no answer is ignored or fails its request', async () => {
  // Set in this process to show that the child does not inherit it: the answer below must begin
  // with "None".
  vi.stubEnv('SOME_KEY', 'secret')
  onTestFinished(() => void vi.unstubAllEnvs())
  // The child reads four requests before it answers, so all are pending, and then replies from id
  // 4 down to 1. Ignored are the lines "noise" and "null", the unknown id 9, and the progress
  // without a total. A known id with another type (3), or with segments that are no list (2),
  // rejects its request. In the result for id 4, the items without text are dropped.
  const whisper = scripted(`
say(type='ready')
for _ in range(4): input()
print('noise\\nnull', flush=True)
say(type='result', id=9, segments=[])
say(type='progress', id=4, sec=1)
env = ' '.join(str(os.environ.get(name)) for name in ['SOME_KEY', 'HF_HUB_OFFLINE', 'HOME'])
say(type='result', id=4, segments=[dict(start=0, end=1), None, dict(start=0, end=1, text=env)])
say(type='ready', id=3)
say(type='result', id=2, segments='none')
say(type='error', id=1, error='out of memory')`)
  const onProgress = vi.fn()
  // Rejections become their messages, so that Promise.all waits for all four.
  const answers = [1, 2, 3, 4].map(() =>
    whisper.transcribe(EMPTY, onProgress).catch((error) => error.message),
  )
  expect(await Promise.all(answers)).toEqual([
    'out of memory',
    'whisper_bad_answer',
    'whisper_bad_answer',
    [{ start: 0, end: 1, text: expect.stringMatching(/^None 1 .+scratch$/) }],
  ])
  expect(onProgress).not.toHaveBeenCalled()
})

// The first child ends before it is ready and writes nothing to stderr, so the message stops after
// the code. The second writes four lines, of which the last three are kept; exiting with a text
// gives code 1.
withPython.for([
  ['sys.exit(1)', 'whisper_exited:1'],
  ["say(type='ready'); input(); sys.exit('a\\nb\\nc\\nd\\n')", 'whisper_exited:1 b | c | d'],
])('the end of %j fails what waits and what comes later', async ([source = '', message]) => {
  const whisper = scripted(source)
  const onExit = vi.fn()
  whisper.onExit(onExit)
  // The first round fails while it waits, the second after the child has ended. For the child that
  // was ready once, the second round depends on the stored exit error.
  for (let round = 0; round < 2; round++)
    await expect(whisper.transcribe(EMPTY)).rejects.toMatchObject({ message })
  // Killing a child that has already ended must not call the listener again.
  await whisper.kill()
  expect(onExit.mock.calls).toMatchObject([[{ message }]])
})

test('an interpreter that is missing fails the request', async () => {
  const whisper = start(tempFolder(), { python: 'no-such-python' })
  await expect(whisper.transcribe(EMPTY)).rejects.toThrow(/^whisper_exited:.*ENOENT/)
})

test('samples travel as clamped 16-bit numbers', () => {
  // Negative samples scale by 32768 and others by 32767: 1.5 is clamped to 1, 0.5 gives 16383.5
  // and rounds to 16384, and NaN is stored as 0.
  const pcm = Buffer.from(Int16Array.of(-32_768, 32_767, 32_767, 16_384, 0).buffer).toString('base64')
  expect(
    requestOf(7, { pcm: Float32Array.of(-1, 1, 1.5, 0.5, Number.NaN), offsetSec: 2, words: false }),
  ).toEqual({
    ...{ id: 7, pcm, offset: 2, words: false },
    ...{ language: 'ko', beam: 5, vad: true, condition: false },
  })
})
