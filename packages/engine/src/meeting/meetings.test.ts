/*
 * Drives the meetings area through the engine's calls and checks the replies, the events, the
 * kinds of log entries and the files on disk. `startMeetings` starts an engine on a data folder,
 * and a second start on the same folder plays a restart. The speech output is predictable: the low
 * voice is written as 가 and the high one as 나. Work that goes on after a call has returned is
 * awaited with `vi.waitFor`.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import path from 'node:path'
import { writeUv } from '@pelmoria/stand-ins/python'
import {
  conversation,
  meetingSttScript,
  prepareMeetings,
  writeSpeechModels,
} from '@pelmoria/stand-ins/speech'
import { expect, onTestFinished, vi } from 'vitest'
import {
  audioOf,
  instantFolder,
  meetingFolder,
  readyFolder,
  startMeetings,
  TWO_VOICES,
} from '../../testing/meeting-fixture'
import { tempFolder } from '../../testing/temp-db'
import { testWith } from '../../testing/test-with'
import type { EngineWorld } from '../assembly/engine-world'
import { openDb } from '../core'

const test = testWith('python3', '/bin/sh')
// Twice `CHILD_MS`, so a single slow start of Python fails in its own wait before the whole test
// runs out of time.
vi.setConfig({ testTimeout: 120_000 })
/** Longest wait for a step that starts Python, also on a busy machine. */
const CHILD_MS = 60_000

test('a voice that was named in one meeting has its name in the next, also after a restart', async () => {
  const [dataDir, programs] = await readyFolder()
  const first = await startMeetings(dataDir, programs)
  // The voices begin at 1 and 6.5 seconds, so both times in the minutes are below ten seconds and
  // match `00:0\d`.
  const { id, minutesPath, speakers } = await first.finish(
    await first.record([
      ['low', 1, 5],
      ['high', 6.5, 10.5],
    ]),
  )
  expect(speakers.map(({ name }) => name)).toEqual(['화자 1', '화자 2'])
  expect(path.dirname(minutesPath)).toBe(path.join(dataDir, 'assistant', '회의록'))
  // Speakers count from 0, so 1 is the one shown as "화자 2". The spaces around the name must be
  // gone in the minutes.
  await first.call('meeting.nameSpeaker', { id, speaker: 1, as: { newName: ' 김하늘 ' } })
  expect(readFileSync(minutesPath, 'utf8')).toMatch(/\*\*화자 1\*\* 00:0\d\n가.*\*\*김하늘\*\* 00:0\d\n나/s)
  // Naming a speaker rewrites the file of the minutes and adds no second one.
  expect(readdirSync(path.dirname(minutesPath))).toHaveLength(1)
  // Naming leaves the status as it is, so it adds 'voice.enrolled' but no further entry for the
  // meeting.
  expect(first.logged()).toEqual([
    'meeting.started',
    'meeting.stopped',
    'meeting.processing',
    'meeting.done',
    'voice.enrolled',
  ])
  // Set after the first meeting is done, so that one keeps its audio. The setting outlasts the
  // restart and applies to the next meeting, whose audio is gone once its minutes exist.
  await first.call('meeting.setSettings', { audioRetention: 'after-minutes' })
  await first.engine.stop()

  // A folder in place of the file makes the voice profiles unreadable at this start. They are loaded when next needed.
  const voices = first.fileOf('', 'voice-profiles.json')
  renameSync(voices, `${voices}.away`)
  mkdirSync(voices)
  const { call, record, finish, meeting } = await startMeetings(dataDir, programs)
  // The failed load did not stop the engine from starting; it shows only in a call that needs the
  // profiles.
  await expect(call('meeting.confirmSpeakers', { id })).rejects.toThrow('voice_profiles_not_loaded')
  rmdirSync(voices)
  // No restart follows: the same engine must find the file at its next use.
  renameSync(`${voices}.away`, voices)

  const next = await finish(await record([['high', 1, 7]]))
  // `auto` is true because the name came from matching the voice and nobody has confirmed it yet.
  expect(next).toMatchObject({ hasAudio: false, speakers: [{ name: '김하늘', auto: true }] })
  expect((await meeting(id))?.hasAudio).toBe(true)
  expect((await call('meeting.confirmSpeakers', { id: next.id })).meeting.speakers).toMatchObject([
    { auto: false },
  ])
  const { profiles } = await call('meeting.profiles', {})
  // Both meetings count towards one profile, so the match did not create a second person.
  expect(profiles).toMatchObject([{ name: '김하늘', samples: 2, meetings: 2 }])
})

test('the live transcript follows the recording, and the copilot answers from it in the right folder', async () => {
  const askCopilot = vi.fn<NonNullable<EngineWorld['askCopilot']>>(async () => ({ ok: true, text: '답' }))
  const dataDir = meetingFolder()
  await prepareMeetings(dataDir)
  const { call, events, fileOf } = await startMeetings(dataDir, {
    meetingSttScript: meetingSttScript(),
    askCopilot,
  })
  const { meetingId: id } = await call('meeting.start', { source: 'mic', live: true })
  const live = () => call('meeting.live', { id })
  // The live worker starts in the background, so audio is sent only once the state is 'live'.
  await vi.waitFor(async () => expect((await live()).state).toBe('live'), CHILD_MS)
  await call('meeting.appendAudio', { id, ...audioOf(conversation(TWO_VOICES, 13)) })
  await call('meeting.stop', { id })
  // The state turns to 'off' some time after the stop, and the lines can still be read then.
  await vi.waitFor(async () => expect((await live()).state).toBe('off'), CHILD_MS)
  expect((await live()).lines.map(({ text }) => text[0])).toEqual(['가', '나'])

  const { ask } = await call('meeting.ask', { id, question: '뭐라고 했어?' })
  const answered = { ...ask, status: 'done', answer: '답' }
  // The call returns the question before it is answered. The answer follows in an event with the
  // same `ask`, now with the status "done".
  await vi.waitFor(() => expect(events.at(-1)).toEqual({ type: 'meeting.ask', meetingId: id, ask: answered }))
  expect((await live()).asks).toEqual([answered])
  const folder = tempFolder()
  const { project } = await call('project.add', { dir: folder })
  // The project is set between the two questions: the first runs in the meeting's own 'copilot'
  // folder, the second in the folder of the project.
  await call('meeting.setProject', { id, projectId: project.id })
  await call('meeting.ask', { id, question: '또?' })
  // The second prompt holds the transcript, then the first question with its answer, then the new
  // question. The flag `s` lets the pattern run across lines.
  expect(askCopilot.mock.calls.map(([run]) => run)).toMatchObject([
    { cwd: fileOf(id, 'copilot'), accountDir: path.join(dataDir, 'login') },
    { cwd: project.dir, prompt: expect.stringMatching(/\[00:00\] 가.*Q: 뭐라고 했어\?\nA: 답.*또\?$/s) },
  ])
})

test('a question goes to the next login when one is at its limit', async () => {
  const dataDir = meetingFolder()
  // Both logins are written and the database is closed before the engine starts on it.
  const db = openDb(path.join(dataDir, 'engine.db'))
  for (const name of ['full', 'free'])
    db.prepare(
      `INSERT INTO accounts (id, label, email, dir, created_at) VALUES ('${name}', '', '', '${name}', 0)`,
    ).run()
  db.close()
  // The mock tells the logins apart by the name of their folder. 'full' reports a limit without a
  // time at which it ends, and 'free' answers.
  const askCopilot: NonNullable<EngineWorld['askCopilot']> = async ({ accountDir }) =>
    path.basename(accountDir) === 'free'
      ? { ok: true, text: '답' }
      : { ok: false, error: 'rate_limit', limited: { resetsAt: null } }
  const { call } = await startMeetings(dataDir, { askCopilot })
  const { meetingId: id } = await call('meeting.start', { source: 'mic' })
  await call('meeting.ask', { id, question: '뭐라고 했어?' })
  // The list must hold exactly one question, so the refused attempt leaves no entry of its own.
  await vi.waitFor(async () =>
    expect((await call('meeting.live', { id })).asks).toMatchObject([{ status: 'done', answer: '답' }]),
  )
})

test('installing the app downloads what is missing, once; a failure shows at its model', async () => {
  const dataDir = tempFolder()
  // The folder with the written `uv` goes first in PATH, so it is found before one that is
  // installed on the machine. The rest of PATH stays for the other programs.
  vi.stubEnv('PATH', `${path.dirname(await writeUv(tempFolder()))}${path.delimiter}${process.env.PATH}`)
  // Registered at once, so that PATH is restored even if the test fails later.
  onTestFinished(() => void vi.unstubAllEnvs())
  const modelFetch = async () => new Response(null, { status: 404 })
  const { engine, call, logged } = await startMeetings(dataDir, {
    meetingSttScript: meetingSttScript(),
    modelFetch,
  })
  const states = async () =>
    (await call('meeting.models', {})).models.map(({ state, error }) => error ?? state)
  // Starting the engine alone creates no folder for meetings or speech models.
  expect(readdirSync(dataDir).filter((name) => /meeting|speech/.test(name))).toEqual([])
  await expect(call('meeting.start', { source: 'mic' })).rejects.toThrow('meeting_app_not_installed')

  await call('apps.install', { id: 'meeting' })
  await vi.waitFor(() => expect(logged()).toHaveLength(1))
  // The error shows at the first model only; the others stay 'missing'.
  expect(await states()).toEqual(['HTTP 404', 'missing', 'missing', 'missing'])
  // The fetch goes on answering 404, so the models are put in place by the test.
  await writeSpeechModels(path.join(dataDir, 'speech-models'))
  // Two calls at the same time must share one run, which is why only one more log entry is
  // expected below.
  await Promise.all([call('meeting.downloadModels', {}), call('meeting.downloadModels', {})])
  // True while the download runs and false again after it.
  expect(engine.workingAlone()).toBe(true)
  await vi.waitFor(async () => expect(await states()).toEqual(['ready', 'ready', 'ready', 'ready']), CHILD_MS)
  await vi.waitFor(() => expect(logged()).toEqual(['meeting.models', 'meeting.models']))
  expect(engine.workingAlone()).toBe(false)
})

test('minutes that were joined in another file are not taken from it, and no other is written', async () => {
  const { call, record, finish } = await startMeetings(...(await instantFolder()))
  const { id, minutesPath } = await finish(await record())
  // The joined file lies in the same folder and contains the full minutes plus a private line, so
  // only its name and that line differ from the original.
  const joined = path.join(path.dirname(minutesPath), '모음.md')
  const text = `${readFileSync(minutesPath, 'utf8')}\n비밀 메모`
  writeFileSync(joined, text)
  rmSync(minutesPath)
  const { markdown, fileGone } = await call('meeting.minutes', { id })
  // The reply still has minutes but reports the file as gone, and the private line shows whether
  // the joined file was read.
  expect([markdown.includes('비밀'), fileGone]).toEqual([false, true])
  // A later note must neither change the joined file nor bring back the deleted one.
  await call('meeting.addNote', { id, at: 1, text: '나중' })
  expect([readFileSync(joined, 'utf8'), existsSync(minutesPath)]).toEqual([text, false])
})

test('deleting waits for the recording, and leaves the file of the minutes', async () => {
  const { call, record, finish, fileOf, events } = await startMeetings(...(await instantFolder()))
  const { id, minutesPath } = await finish(await record())
  // `record` returns with the recording still running, which keeps this meeting busy until the
  // stop below.
  const busy = await record()
  // One busy meeting refuses the whole call, so the finished one is not deleted either.
  await expect(call('meeting.deleteAll', {})).rejects.toThrow('meeting_busy')
  await expect(call('meeting.deleteAudio', { id: busy })).rejects.toThrow('meeting_busy')
  expect((await call('meeting.list', {})).meetings).toHaveLength(2)
  await call('meeting.stop', { id: busy })
  await call('meeting.deleteAll', {})
  // The meetings are removed latest first: `busy` began after `id`.
  expect(events.slice(-2)).toEqual([busy, id].map((id) => ({ type: 'meeting.removed', id })))
  // With empty names, `fileOf` gives the meetings folder itself, which must be empty. The minutes
  // lie outside it and stay.
  expect([readdirSync(fileOf('', '')), existsSync(minutesPath)]).toEqual([[], true])
})

test('bad params are refused with their codes, in their order', async () => {
  const { call, record } = await startMeetings(meetingFolder(), {
    requestMicrophoneAccess: async () => false,
  })
  await expect(record()).rejects.toThrow('meeting_microphone_denied')
  // An import needs no microphone, so it starts despite the refusal and supplies a valid id for
  // the cases.
  const { meetingId: id } = await call('meeting.start', { source: 'import' })
  // A valid id and rate, so that the cases built on it fail for their audio. `pcm` has 4 bytes a
  // sample, so 6 bytes are one and a half samples.
  const audio = { id, sampleRate: 16_000 }
  // Each case is a method, its params and the code it must give. Some break two rules to pin the
  // order of the checks: an empty id with the rate 7999 gives the code for the rate, and an
  // unknown id with speaker -1 the code for the speaker. A second start with 'mic' is refused
  // because the import is still recording, not for the microphone.
  const cases: [string, object, string][] = [
    ['start', { source: 'tab' }, 'invalid_meeting_start'],
    ['start', { source: 'import', fileName: 'x'.repeat(257) }, 'invalid_meeting_start'],
    ['start', { source: 'import', projectId: '' }, 'invalid_meeting_project'],
    ['start', { source: 'mic', device: true }, 'meeting_already_recording'],
    ['delete', { id: '../x' }, 'invalid_meeting_id'],
    ['appendAudio', { id: '', sampleRate: 7999 }, 'invalid_meeting_sample_rate'],
    ['appendAudio', { ...audio, pcm: new Uint8Array(6) }, 'invalid_meeting_audio'],
    ['appendAudio', { ...audio, pcm: [0, 0, 0, 0] }, 'invalid_meeting_audio'],
    ...['AA==', 'AAA', 'A=AA', 'AA=A', 'AA-_AAAA', 'A'.repeat(4 * 1024 * 1024 + 8)].map(
      (pcm16): [string, object, string] => ['appendAudio', { ...audio, pcm16 }, 'invalid_meeting_audio'],
    ),
    ['appendAudio', { ...audio, pcm16: 'AAA=', seq: 0 }, 'invalid_meeting_audio'],
    ['noteCaptureGap', { id: 'other' }, 'meeting_not_recording'],
    ['stop', { id, numSpeakers: 33 }, 'invalid_meeting_hint'],
    ['stop', { id: 'other' }, 'meeting_not_found'],
    ['addNote', { id, at: Number.NaN, text: 'x' }, 'invalid_meeting_note'],
    ['addNote', { id, at: 0, text: ' ' }, 'invalid_meeting_note'],
    ['setProject', { id }, 'invalid_meeting_project'],
    ['process', { id }, 'meeting_worker_missing'],
    ['nameSpeaker', { id: 'other', speaker: -1 }, 'invalid_speaker'],
    ['nameSpeaker', { id, speaker: 0, as: { me: true, newName: 'x' } }, 'invalid_speaker_choice'],
    ['nameSpeaker', { id, speaker: 0, as: { sameAs: 0.5 } }, 'invalid_speaker'],
    ['nameSpeaker', { id, speaker: 0, as: { me: true } }, 'meeting_not_processed'],
    ['profiles.rename', { id: 'p', name: ' ' }, 'invalid_profile_name'],
    ['profiles.setMe', {}, 'invalid_profile_id'],
    ['profiles.merge', { keepId: 'a', dropId: 'b' }, 'unknown_profile'],
    ['setSettings', { audioRetention: 'soon' }, 'invalid_meeting_settings'],
  ]
  for (const [method, params, code] of cases) {
    // The cast lets one loop call many methods with wrong params. `method` names the failing case,
    // and comparing `message` demands the exact code, where `toThrow` would accept a part of it.
    await expect(call(`meeting.${method}` as 'meeting.list', params), method).rejects.toHaveProperty(
      'message',
      code,
    )
  }
  // Samples that begin at an odd byte are accepted as well.
  await call('meeting.appendAudio', { ...audio, pcm: new Uint8Array(64_001).subarray(1) })
  // 64,000 bytes at 4 bytes a sample are 16,000 samples, which is one second at 16 kHz. The
  // refused calls above must not have added to the length.
  expect((await call('meeting.stop', { id })).meeting.durationSec).toBe(1)
})
