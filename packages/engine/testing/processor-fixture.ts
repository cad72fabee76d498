/*
 * Builds a meeting processor on a temporary folder and database, together with one meeting that is
 * ready to be processed. The model files, the stored record and the audio file are all in place
 * before the processor is created. What the processor emits is collected in `statuses` and
 * `progress`, and the returned `process` turns a failure into its message, so that a test can
 * compare plain strings.
 */
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import type { MeetingProgress, MeetingRecord } from '@pelmoria/contract'
import { wavOf, writeSpeechModels } from '@pelmoria/stand-ins/speech'
import { onTestFinished } from 'vitest'
import { createMeetingStore } from '../src/meeting/meeting-store'
import { meetingModels } from '../src/meeting/models/catalog'
import { ModelManager } from '../src/meeting/models/model-manager'
import { createMeetingProcessor } from '../src/meeting/processing/processor'
import { tempDb, tempFolder } from './temp-db'

/**
 * Derived from the function itself, so it follows any change to the processor's parameters.
 */
export type ProcessorDeps = Parameters<typeof createMeetingProcessor>[0]

/** A processor with a real store and installed models, and one recorded meeting with these samples. */
export const processorFixture = async (
  samples: Float32Array,
  deps: Pick<ProcessorDeps, 'startWorker'> & Partial<ProcessorDeps>,
  detail: Partial<MeetingRecord> = {},
) => {
  const folder = tempFolder()
  const modelsDir = path.join(folder, 'models')
  // `ModelManager` gets the same folder below, so it finds these files as installed models.
  await writeSpeechModels(modelsDir)
  const db = tempDb()
  const store = createMeetingStore({ db, rootDir: path.join(folder, 'meetings'), log: () => {} })
  const created = store.create({ source: 'mic' }, meetingModels())
  // The length assumes 16,000 samples a second: 48,000 samples give 3 seconds. `detail` comes
  // last, so a test can replace the status or the length.
  const { id } = store.save({
    ...created,
    status: 'recorded',
    durationSec: samples.length / 16_000,
    ...detail,
  })
  // The store derives the path from the id, so the meeting must be created first.
  writeFileSync(store.audioPath(id), wavOf(samples))

  // Both lists stay empty if the test passes its own `emitRecord` or `emitProgress`, since `deps`
  // replaces these defaults.
  const statuses: string[] = []
  const progress: MeetingProgress[] = []
  const processor = createMeetingProcessor({
    store,
    models: new ModelManager({ modelsDir }),
    stt: { python: () => 'python', script: 'script', scratch: 'scratch' },
    loadProfiles: () => [],
    emitProgress: (one) => progress.push(one),
    emitRecord: ({ status }) => statuses.push(status),
    writeMinutes: () => 'minutes.md',
    threads: 2,
    log: () => {},
    ...deps,
  })
  onTestFinished(() => processor.stop())
  /** Returns "done", or the error message. */
  const process = () =>
    processor.process(id).then(
      () => 'done',
      (error: Error) => error.message,
    )
  return {
    processor,
    process,
    store,
    db,
    id,
    modelsDir,
    statuses,
    progress,
    record: () => store.getOrThrow(id),
  }
}
