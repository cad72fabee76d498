/*
 * Breaks a meeting's storage in many ways and checks that sound, notes and minutes outlive it. A
 * typical test records through a first engine, lets it die or stop, damages or blocks a file, and
 * starts another engine on the same data folder, because recovery happens at the start. Faults
 * come from real files, such as a folder put where a file belongs, or from spies on the shared
 * `fs` object. Those spies must be undone before the next test, so their removal is registered as
 * soon as they exist.
 */
import { execFileSync } from 'node:child_process'
import { EventEmitter } from 'node:events'
import fs, {
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import path from 'node:path'
import { conversation, wavOf } from '@pelmoria/stand-ins/speech'
import { expect, type Mock, onTestFinished, vi } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import {
  audioOf,
  instantFolder,
  meetingFolder,
  startMeetings,
  TWO_VOICES,
} from '../../testing/meeting-fixture'
import { tempFolder } from '../../testing/temp-db'
import { testProgram } from '../../testing/test-program'
import { testWith } from '../../testing/test-with'
import { runProcess } from '../process'

const test = testWith('python3', '/bin/sh')
vi.setConfig({ testTimeout: 120_000 })

/**
 * Lasts 14 seconds, so the durations below are sums: 14 for one copy, 28 for two, and 14.5 for one
 * copy plus the half second that still fitted on a full disk.
 */
const SOUND = conversation(TWO_VOICES)

/** The length of the recording, according to Python's WAV reader. */
const secondsIn = (wav: string): number => {
  // Python takes the number of frames from the header, so a file whose header lags behind its data
  // gives too small a result here.
  const script = 'import sys, wave; w = wave.open(sys.argv[1]); print(w.getnframes() / w.getframerate())'
  return Number(execFileSync('python3', ['-c', script, wav]))
}

/**
 * Simulates a disk with `room` free bytes: the write that fills it stores only a part. Returns a function that ends the
 * simulation.
 */
const fillDisk = (room: number): (() => void) => {
  // Taken before the spy is set, since `limited` must reach the real function and would otherwise
  // call itself.
  const { writeSync } = fs
  const throwDiskFull = (): never => {
    throw Object.assign(new Error('ENOSPC: no space left on device'), { code: 'ENOSPC' })
  }
  const limited = (handle: number, bytes: Uint8Array, offset: number, length: number, at: number) => {
    // Overwriting bytes that exist takes no new space, so an update of the WAV header still works
    // when the disk is full.
    const inPlace = at + length <= fs.fstatSync(handle).size
    // A write that only partly fits reports fewer bytes than asked, as a real one does. Once
    // `room` is 0, `Math.min` gives 0, which is falsy, and the next write throws.
    const stored = inPlace ? length : Math.min(length, room) || throwDiskFull()
    if (!inPlace) room -= stored
    return writeSync(handle, bytes, offset, stored, at)
  }
  const spies = [
    vi.spyOn(fs, 'writeSync').mockImplementation(limited as typeof writeSync),
    vi.spyOn(fs, 'writeFileSync').mockImplementation(throwDiskFull),
  ]
  // Named imports from `node:fs` keep the old functions until this call copies the changed ones
  // over. Without it, only code that calls through the `fs` object would meet the full disk.
  syncBuiltinESMExports()
  const makeRoom = () => {
    for (const spy of spies) spy.mockRestore()
    syncBuiltinESMExports()
  }
  // Covers a test that fails before it makes room itself. When the test has already done so, the
  // second run finds nothing left to restore.
  onTestFinished(makeRoom)
  return makeRoom
}

test('after a kill, the sound and the notes are there and become minutes', async () => {
  const [dataDir, programs] = await instantFolder()
  const program = await testProgram('killed-recording.ts')
  const sound = path.join(tempFolder(), 'sound')
  writeFileSync(sound, audioOf(SOUND).pcm)
  // The recording is made in a process of its own, so its death leaves this one running. An empty
  // stderr shows that the program got to its end without an error of its own.
  expect(await runProcess(process.execPath, [program, dataDir, sound])).toMatchObject({ stderr: '' })

  const { call, events, finish, fileOf, logged } = await startMeetings(dataDir, programs)
  const [meeting] = (await call('meeting.list', {})).meetings
  const id = meeting?.id ?? ''
  expect(meeting).toMatchObject({ status: 'recorded', durationSec: 14, error: null })
  expect(events).toContainEqual({ type: 'meeting.changed', meeting })
  // The first entry was written by the killed process and the second by this start, so the log has
  // to survive the kill too.
  expect(logged()).toEqual(['meeting.started', 'meeting.recovered'])
  // Comparing whole files covers the header as well: its sizes must match the sound that was
  // saved.
  expect(readFileSync(fileOf(id, 'audio.wav')).equals(wavOf(SOUND))).toBe(true)
  expect(readFileSync((await finish(id)).minutesPath, 'utf8')).toMatch(
    /## 대화.*14초를 들었어요.*마지막 메모/s,
  )
})

test('an import that a kill has cut off says so, and so do its minutes', async () => {
  const [dataDir, programs] = await instantFolder()
  const program = await testProgram('killed-recording.ts')
  const sound = path.join(tempFolder(), 'sound')
  writeFileSync(sound, audioOf(SOUND).pcm)
  expect(await runProcess(process.execPath, [program, dataDir, sound, 'import'])).toMatchObject({
    stderr: '',
  })
  const { call, finish } = await startMeetings(dataDir, programs)
  const [meeting] = (await call('meeting.list', {})).meetings
  expect(meeting).toMatchObject({ status: 'recorded', isCut: true })
  expect(readFileSync((await finish(meeting?.id ?? '')).minutesPath, 'utf8')).toContain(
    '끊겨서 앞부분만 있어요',
  )
})

test('a full disk ends the recording with all that fitted, which is processed once there is room', async () => {
  const { call, record, meeting, finish, fileOf } = await startMeetings(...(await instantFolder()))
  const id = await record()
  // Half a second of 16-bit mono sound at 16 kHz is 16,000 bytes. The odd byte more leaves half a
  // sample at the end, which must not count: 14 + 0.5 = 14.5 seconds.
  const makeRoom = fillDisk(16_001)
  await expect(call('meeting.appendAudio', { id, ...audioOf(SOUND) })).rejects.toThrow(
    'meeting_disk_write_failed',
  )
  expect(await meeting(id)).toMatchObject({
    status: 'recorded',
    durationSec: 14.5,
    error: 'meeting_disk_write_failed',
  })
  await expect(call('meeting.start', { source: 'mic' })).rejects.toThrow('디스크가 가득')
  // The refused start must not leave an empty meeting folder behind.
  expect(readdirSync(fileOf('', ''))).toEqual([id])

  makeRoom()
  expect(secondsIn(fileOf(id, 'audio.wav'))).toBe(14.5)
  expect(readFileSync((await finish(id)).minutesPath, 'utf8')).toContain('14.5초를 들었어요')
})

test('the recording of a phone that goes away ends after six minutes, with each piece once', async () => {
  const clock = new FakeClock()
  const [dataDir, programs] = await instantFolder()
  const { call, meeting, finish, record } = await startMeetings(dataDir, { ...programs, clock })
  const { meetingId: id } = await call('meeting.start', { source: 'mic', device: true })
  // The bytes after the 44-byte WAV header are the bare samples. Both sends carry the same `seq`,
  // like a phone that repeats a piece because it got no answer.
  const piece = {
    id,
    pcm16: wavOf(SOUND).subarray(44).toString('base64'),
    sampleRate: 16_000,
    seq: 1,
    device: true,
  }
  // The pieces arrive at minutes 5 and 10. The repeated one adds no sound, so the duration stays
  // 14, but it does show that the phone is still there.
  for (let sent = 0; sent < 2; sent++) {
    await clock.advance(5 * 60_000)
    await call('meeting.appendAudio', piece)
  }
  // The limit counts from the second piece, so the recording lasts until minute 16. Counted from
  // the first piece, it would have ended at minute 11 and this check would fail.
  await clock.advance(6 * 60_000 - 1)
  expect((await meeting(id))?.status).toBe('recording')
  await clock.advance(1)
  expect(await meeting(id)).toMatchObject({
    status: 'recorded',
    durationSec: 14,
    error: 'meeting_device_lost',
  })
  expect(readFileSync((await finish(id)).minutesPath, 'utf8')).toContain('14초를 들었어요')

  // A recording made at the PC has no such limit: an hour without sound leaves it running, and a
  // phone may not stop it.
  const atPc = await record()
  await clock.advance(60 * 60_000)
  await expect(call('meeting.stop', { id: atPc, device: true })).rejects.toThrow('meeting_recording_at_pc')
  expect((await meeting(atPc))?.status).toBe('recording')
})

test('a flush leaves a whole file and ends nothing; a stop in the middle of the work changes no status', async () => {
  const [dataDir, programs] = await instantFolder()
  // This worker takes a job and gives no result, which keeps the meeting in processing. It answers
  // only a cancel, by exiting, so that the engine's stop need not wait for a job that cannot end.
  const worker = Object.assign(new EventEmitter(), {
    postMessage: vi.fn(({ type }) => type === 'cancel' && worker.emit('exit', 0)) as Mock,
  })
  const first = await startMeetings(dataDir, { ...programs, meetingWorker: () => worker })
  const processing = await first.record()
  await first.call('meeting.stop', { id: processing })
  const recording = await first.record()
  // The file has to be readable at this moment, while the recording goes on and takes another 14
  // seconds afterwards.
  first.engine.flush()
  expect(secondsIn(first.fileOf(recording, 'audio.wav'))).toBe(14)
  expect(await first.meeting(recording)).toMatchObject({ status: 'recording', durationSec: 14 })
  await first.call('meeting.appendAudio', { id: recording, ...audioOf(SOUND) })
  await first.call('meeting.process', { id: processing })
  // The engine must stop while the worker holds the job, so the test waits until the job has been
  // posted.
  await vi.waitFor(() => expect(worker.postMessage).toHaveBeenCalled())
  await first.engine.stop()

  const { meeting, logged } = await startMeetings(dataDir, programs)
  expect(await meeting(recording)).toMatchObject({ status: 'recorded', durationSec: 28 })
  expect(await meeting(processing)).toMatchObject({ status: 'recorded', durationSec: 14, error: null })
  // Nothing is logged between the start of the processing and the two recoveries, so the stop
  // itself recorded no end for either meeting.
  expect(logged().slice(-3)).toEqual(['meeting.processing', 'meeting.recovered', 'meeting.recovered'])
})

test('one damaged meeting stops neither the start nor the others, and is repaired when it can be', async () => {
  const dataDir = meetingFolder()
  const first = await startMeetings(dataDir)
  const damaged = await first.record()
  await first.engine.stop()
  const audio = first.fileOf(damaged, 'audio.wav')
  // A folder under the name of the audio file makes it unreadable, while the sound itself is kept
  // next to it for later.
  renameSync(audio, `${audio}.away`)
  mkdirSync(audio)

  const second = await startMeetings(dataDir)
  expect(await second.meeting(damaged)).toMatchObject({ status: 'recorded', error: 'meeting_wav_invalid' })
  const other = await second.record()
  await second.engine.stop()
  rmdirSync(audio)
  renameSync(`${audio}.away`, audio)

  // The third start finds the file back in place and must clear the error that the second one
  // stored.
  const { meeting } = await startMeetings(dataDir)
  for (const id of [damaged, other]) {
    expect(await meeting(id)).toMatchObject({ status: 'recorded', durationSec: 14, error: null })
  }
})

test('a recording that was locked at the start is repaired before it is processed', async () => {
  const [dataDir, programs] = await instantFolder()
  const first = await startMeetings(dataDir, programs)
  const id = await first.record()
  await first.engine.stop()
  const audio = first.fileOf(id, 'audio.wav')
  // Serves both as the content to put back and as the expected result, header included.
  const whole = readFileSync(audio)
  rmSync(audio)
  mkdirSync(audio)

  const { call, finish } = await startMeetings(dataDir, programs)
  // The sound cannot be read at this point, yet the note must be accepted.
  await call('meeting.addNote', { id, at: 1, text: '저장돼요' })
  rmdirSync(audio)
  writeFileSync(audio, Buffer.from(whole).fill(0, 40, 44)) // the header counts no samples yet
  // No engine start lies between the return of the file and this call, so the repair has to happen
  // on the way to the processing.
  expect(await finish(id)).toMatchObject({ durationSec: 14 })
  expect(readFileSync(audio).equals(whole)).toBe(true)
})

test('minutes that another program held get the notes and names of that time later', async () => {
  const { call, finish, record } = await startMeetings(...(await instantFolder()))
  const { id, minutesPath } = await finish(await record())
  // Hides the import of the same name on purpose: that one changes with the spy, while this
  // constant stays the real function.
  const { renameSync } = fs
  const locked = vi.spyOn(fs, 'renameSync').mockImplementation((from, to) => {
    // Only the last step of replacing the minutes fails. Other renames go through, so the
    // meeting's own data can still be saved.
    if (to === minutesPath)
      throw Object.assign(new Error('EBUSY: resource busy or locked'), { code: 'EBUSY' })
    renameSync(from, to)
  })
  onTestFinished(() => {
    locked.mockRestore()
    syncBuiltinESMExports()
  })
  syncBuiltinESMExports()
  await call('meeting.addNote', { id, at: 1, text: '하나' })
  await call('meeting.nameSpeaker', { id, speaker: 0, as: { newName: '김하늘' } })
  const { markdown } = await call('meeting.minutes', { id })
  // The answer already holds the note and the name, although the file on disk is still the old
  // one.
  expect(markdown).toMatch(/하나.*\*\*김하늘\*\*/s)
  expect(readFileSync(minutesPath, 'utf8')).not.toContain('하나')

  locked.mockRestore()
  syncBuiltinESMExports()
  // Asking for the minutes is enough to bring the file up to date. No further change to the
  // meeting is needed.
  expect(await call('meeting.minutes', { id })).toEqual({ markdown })
  expect(readFileSync(minutesPath, 'utf8')).toBe(markdown)
  await call('meeting.addNote', { id, at: 2, text: '둘' })
  // The exact count catches both a note that was lost and one that was added again by the delayed
  // write.
  expect(readFileSync(minutesPath, 'utf8').match(/하나|둘/g)).toHaveLength(4)
})

test('a note is kept once when the minutes cannot be written, and never wipes their only copy', async () => {
  const [dataDir, programs] = await instantFolder()
  const first = await startMeetings(dataDir, programs)
  const { id, minutesPath } = await first.finish(await first.record())
  const minutes = readFileSync(minutesPath, 'utf8')
  // A folder in place of the minutes makes each write to them fail. The call must succeed all the
  // same and list the note once, not again for a failed attempt.
  rmSync(minutesPath)
  mkdirSync(minutesPath)
  expect((await first.call('meeting.addNote', { id, at: 1, text: '하나' })).meeting.notes).toHaveLength(1)
  await first.engine.stop()

  rmdirSync(minutesPath)
  writeFileSync(minutesPath, minutes)
  // With the meeting's data cut off in the middle of its JSON, the minutes file is the only place
  // that still holds the conversation.
  writeFileSync(first.fileOf(id, 'meeting.json'), '{"half')
  const { call } = await startMeetings(dataDir, programs)
  // Minutes built anew from the damaged data would lack the conversation, so neither note may
  // cause the file to be rewritten.
  for (const text of ['둘', '셋']) await call('meeting.addNote', { id, at: 1, text })
  expect(await call('meeting.minutes', { id })).toEqual({ markdown: minutes })
})
