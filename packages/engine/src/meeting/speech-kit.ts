/*
 * Manages the speech models and the Python environment for transcription, and reports their state.
 * The model manager is created on demand and shared by the views, the download job and the
 * clean-up, whereas the environment object exists from the start. One download job runs at a time,
 * and its failures go to the log rather than to the caller. `changed` is called on model progress
 * and when the job ends, so that a listener can read `list` and `downloading` again.
 */
import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { availableParallelism } from 'node:os'
import path from 'node:path'
import { type MeetingModelView, STT_ENV_BYTES, STT_ENV_ID } from '@pelmoria/contract'
import { errorText } from '../core'
import { defaultUv } from '../python-env'
import { type LiveWorker, startWhisperLiveWorker } from './live/live-worker'
import { meetingError } from './meeting-error'
import type { MeetingWorld } from './meeting-world'
import { LOCAL_STT_MODEL_ID, MEETING_MODEL_IDS } from './models/catalog'
import { ModelManager, type Models, meetingModelsReady } from './models/model-manager'
import { MeetingSttEnv } from './stt/stt-env'

const RETIRED_STT_MODEL_DIR = 'sense-voice-zh-en-ja-ko-yue'

interface SpeechKitDeps {
  modelsDir: string
  sttEnvDir: string
  world: MeetingWorld
  changed(): void
  log(kind: string, detail: object): void
}

export type SpeechKit = ReturnType<typeof createSpeechKit>

/** What speech recognition needs on this PC: the models, the Python environment, and the job that downloads both. */
export const createSpeechKit = ({ modelsDir, sttEnvDir, world, changed, log }: SpeechKitDeps) => {
  const script = world.meetingSttScript
  const env = new MeetingSttEnv({
    root: sttEnvDir,
    script: script ?? '',
    uv: defaultUv,
    onChange: changed,
    log: console.log,
    run: world.sttInstallRun,
  })
  let created: ModelManager | undefined
  let downloading: Promise<void> | undefined

  /** Creates the manager on first use, since its constructor creates the folder for the models. */
  const manager = (): ModelManager => {
    if (!created) {
      created = new ModelManager({ modelsDir, fetch: world.modelFetch })
      created.onProgress(changed)
    }
    return created
  }

  // Forwards each call, so that handing out `models` does not itself create the manager.
  const models: Models = {
    state: (id) => manager().state(id),
    dirOf: (id) => manager().dirOf(id),
    model: (id) => manager().model(id),
  }

  const modelView = async (id: string): Promise<MeetingModelView> => {
    const { status, progress, error } = await models.state(id)
    // A fraction of 0.456 becomes 46. Null stays null, which keeps unknown progress apart from 0
    // percent.
    const pct = progress === null ? null : Math.round(progress * 100)
    return { id, bytes: models.model(id)?.sizeBytes ?? 0, state: status, pct, ...(error && { error }) }
  }

  const envView = (): MeetingModelView => {
    const idleState = env.python() ? 'ready' : 'missing'
    // A running installation wins over an environment that already has a Python.
    const state = env.installing ? 'downloading' : idleState
    return { id: STT_ENV_ID, bytes: STT_ENV_BYTES, state, pct: null, ...(env.error && { error: env.error }) }
  }

  const downloadAll = async (): Promise<void> => {
    try {
      // The downloads run one after another, and the first failure skips the remaining models and
      // the environment.
      for (const id of MEETING_MODEL_IDS) await manager().download(id)
      if (script) await env.ensure()
      log('meeting.models', { ok: true })
    } catch (error) {
      log('meeting.models', { ok: false, error: errorText(error) })
    }
  }

  const startLiveWorker = (script: string): LiveWorker => {
    // Looked up at each start, so an environment installed after the kit was created is found.
    const python = env.python()
    if (!python) throw meetingError('meeting_stt_env_missing')
    // The worker gets half of the available parallelism, but from 1 to 4 threads: 1 gives 1, 6
    // gives 3, and 16 gives 4.
    return startWhisperLiveWorker({
      python,
      script,
      modelDir: models.dirOf(LOCAL_STT_MODEL_ID),
      threads: Math.min(4, Math.max(1, Math.floor(availableParallelism() / 2))),
      scratch: path.join(sttEnvDir, 'scratch-live'),
    })
  }

  return {
    models,
    /** What the meeting processor needs for speech to text. Null if no script is configured. */
    stt: script ? { python: () => env.python(), script, scratch: path.join(sttEnvDir, 'scratch') } : null,
    startLiveWorker: world.meetingLiveWorker ?? (script ? () => startLiveWorker(script) : undefined),
    liveReady: async (): Promise<boolean> =>
      (await meetingModelsReady(models, [LOCAL_STT_MODEL_ID])) && env.python() !== null,

    list: async (): Promise<MeetingModelView[]> => [
      ...(await Promise.all(MEETING_MODEL_IDS.map(modelView))),
      envView(),
    ],

    get downloading(): boolean {
      return downloading !== undefined
    },

    download(): void {
      // A call during a running job starts no second one. The field is cleared before `changed()`,
      // so that the listener sees `downloading` as false and a later call can begin a new job.
      downloading ??= downloadAll().finally(() => {
        downloading = undefined
        changed()
      })
    },

    async removeRetiredModel(): Promise<void> {
      const id = RETIRED_STT_MODEL_DIR
      try {
        const folder = path.join(manager().modelsDir, id)
        if (!existsSync(folder)) return
        await rm(folder, { recursive: true })
        log('meeting.models.retired', { id })
      } catch (error) {
        log('meeting.models.retired', { id, error: errorText(error) })
      }
    },

    async stop(): Promise<void> {
      // The stop requests come before the wait for the job, which could otherwise last for the
      // whole download. A manager that was never needed is not created just to be stopped.
      await Promise.all([created?.stop(), env.stop()])
      await downloading
    },
  }
}
