import { EventEmitter } from 'node:events'
import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { EngineClient, EngineEvent, MeetingView } from '@pelmoria/contract'
import {
  conversation,
  meetingPrograms,
  prepareMeetings,
  type Turn,
  writeSpeechModels,
} from '@pelmoria/stand-ins/speech'
import { expect, vi } from 'vitest'
import type { EngineWorld } from '../src/assembly/engine-world'
import { openDb, Settings } from '../src/core'
import type { FromWorker, ToWorker } from '../src/meeting/processing/messages'
import { STT_PACKAGES, sttEnvRoot } from '../src/meeting/stt/stt-env'
import { readWavPcm16 } from '../src/meeting/wav'
import { envPython } from '../src/python-env'
import { openEngine } from './open-engine'
import { tempFolder } from './temp-db'

export const TWO_VOICES: Turn[] = [
  ['low', 1, 6],
  ['high', 8, 13],
]

export const audioOf = (samples: Float32Array) => ({
  pcm: new Uint8Array(samples.buffer, samples.byteOffset, samples.byteLength),
  sampleRate: 16_000,
})

/** A data folder with the meeting app enabled. No models are downloaded. */
export const meetingFolder = (dataDir = tempFolder()): string => {
  const db = openDb(path.join(dataDir, 'engine.db'))
  new Settings(db).set('apps.installed', JSON.stringify({ meeting: true }))
  db.close()
  return dataDir
}

/** A data folder with models and environment, and the programs that an engine needs to process meetings there. */
export const readyFolder = async (): Promise<[dataDir: string, programs: Partial<EngineWorld>]> => {
  const dataDir = meetingFolder()
  const [programs] = await Promise.all([meetingPrograms(dataDir), prepareMeetings(dataDir)])
  return [dataDir, { ...programs, meetingThreads: 1 }]
}

/** A speech worker that finds one speaker, whose only words are the length of the audio file in seconds. */
class InstantWorker extends EventEmitter {
  postMessage(message: ToWorker): void {
    if (message.type !== 'process') return
    const seconds = readWavPcm16(message.wavPath).length / 16_000
    const segment = { start: 0, end: seconds, speaker: 0 }
    this.emit('message', {
      type: 'result',
      segments: [segment],
      runs: [{ ...segment, text: `${seconds}초를 들었어요`, lang: '' }],
      clusters: [{ speaker: 0, seconds, embedding: null }],
      diarMs: 0,
      sttMs: 0,
    } satisfies FromWorker)
    this.emit('exit', 0)
  }
}

/**
 * Replaces `readyFolder` in tests that do not check the speech recognition. Needs no build, no library and no Python.
 */
export const instantFolder = async (): ReturnType<typeof readyFolder> => {
  const dataDir = meetingFolder()
  await writeSpeechModels(path.join(dataDir, 'speech-models'))
  const env = sttEnvRoot(dataDir)
  mkdirSync(path.dirname(envPython(env)), { recursive: true })
  writeFileSync(envPython(env), '')
  writeFileSync(path.join(env, 'installed.json'), JSON.stringify({ packages: STT_PACKAGES.join(' ') }))
  return [dataDir, { meetingSttScript: 'script.py', meetingWorker: () => new InstantWorker() }]
}

/** A complete engine, started. */
export const startMeetings = async (dataDir: string, world: Partial<EngineWorld> = {}) => {
  const engine = openEngine(dataDir, world)
  const events: EngineEvent[] = []
  engine.onEvent((event) => events.push(event))
  await engine.start()
  const call: EngineClient['call'] = engine.call
  const meeting = async (id: string) => (await call('meeting.list', {})).meetings.find((one) => one.id === id)

  return {
    engine,
    call,
    events,
    meeting,
    fileOf: (id: string, name: string) => path.join(dataDir, 'meetings', id, name),
    /** Starts a recording and sends its audio. */
    async record(turns = TWO_VOICES): Promise<string> {
      const { meetingId: id } = await call('meeting.start', { source: 'mic' })
      await call('meeting.appendAudio', { id, ...audioOf(conversation(turns)) })
      return id
    },
    /** Stops the recording and waits for its minutes. */
    async finish(id: string): Promise<MeetingView & { minutesPath: string }> {
      await call('meeting.stop', { id })
      await call('meeting.process', { id })
      await vi.waitFor(async () => expect((await meeting(id))?.status).not.toBe('processing'), 60_000)
      const done = await meeting(id)
      expect(done).toMatchObject({ status: 'done', error: null })
      return done as MeetingView & { minutesPath: string }
    },
    /** The kinds of event log entries about meetings and voices. */
    logged(): string[] {
      const db = openDb(path.join(dataDir, 'engine.db'))
      const kinds = db.prepare('SELECT kind FROM events ORDER BY rowid').pluck().all() as string[]
      db.close()
      return kinds.filter((kind) => /^(meeting|voice)\./.test(kind))
    },
  }
}
