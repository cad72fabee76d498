import type { ImageMethods } from '@pelmoria/contract'
import type { ApprovalStore } from '../../approvals'
import type { Core, Handlers } from '../../core'
import type { RoomServer } from '../../rooms'
import type { SessionManager } from '../../sessions'
import type { BlenderRunner, FfmpegRunner } from '../flow/media-runners'
import type { ImageWorld } from '../image-world'
import type { JobIndex } from '../jobs/job-index'
import { dbSources } from '../keys/key-sources'
import { fetchThrough, modelFetch } from '../models/model-fetch'
import { FLOW_MODELS } from '../models/model-list'
import { startPixels } from '../pixels/start-pixels'
import { ImageSpend } from '../spend/image-spend'
import { askPerson } from './ask-person'
import type { ImageDeps } from './image-deps'
import { ImageService } from './image-service'
import { imageMethods } from './methods'
import { ModelKeys } from './model-keys'

export interface ImageServiceNeeds extends Pick<ImageDeps, 'localModels' | 'remote' | 'pcs'> {
  world: ImageWorld
  approvals: ApprovalStore
  sessions: Pick<SessionManager, 'get' | 'existing' | 'zun'>
  /** Undefined if the program is not installed at the time of the call. */
  ffmpeg(): FfmpegRunner | undefined
  blender(): BlenderRunner | undefined
  jobs: JobIndex
  roomServer?: Pick<RoomServer, 'me' | 'shareDocument'>
}

export interface LoadedImages {
  service: ImageService
  handlers: Handlers<ImageMethods>
  stop(): Promise<void>
}

/** Connects the image service to the engine's core. */
export const createImageService = (core: Core, needs: ImageServiceNeeds): LoadedImages => {
  const { emit, clock, log, settings } = core
  const { world, approvals, sessions, roomServer, ffmpeg, blender, jobs, localModels, remote, pcs } = needs
  const { imageFetch, imageProviders } = world
  const fetch = imageFetch ?? (imageProviders ? fetchThrough(imageProviders) : modelFetch)
  const pixels = startPixels(world.pixelWorkerPath)
  const keys = new ModelKeys({
    store: world.imageKeys,
    sources: dbSources(settings),
    credits: world.imageCredits,
    fetch,
    log,
  })
  const service = new ImageService({
    emit,
    clock,
    log,
    keys,
    spend: new ImageSpend(core),
    models: FLOW_MODELS,
    fetch,
    pixels,
    ...{ ffmpeg, blender, jobs, localModels, remote, pcs },
    ask: askPerson({ approvals, sessions, emit, log }),
    notify(sessionKey, text) {
      // A run may still fail after the quit has closed the database.
      if (core.db.open) sessions.get(sessionKey)?.post('assistant', text)
    },
    ...world.videoPoll,
  })
  return {
    service,
    handlers: imageMethods({ service, cwdOf: (key) => sessions.existing(key).cwd, roomServer }),
    async stop() {
      await service.stop()
      await pixels.stop()
    },
  }
}
