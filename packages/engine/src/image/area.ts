import path from 'node:path'
import { IMAGE_CARD_PREFIX, type ImageMethods } from '@pelmoria/contract'
import type { AppStore } from '../apps'
import type { Area } from '../area'
import { type Core, type Handlers, LazyService } from '../core'
import type { TimelineService } from '../timeline'
import { isOwn } from '../tool-servers'
import { fileIndex } from './jobs/job-index'
import type { ImageServiceNeeds } from './service/create-image-service'
import type { ImageService } from './service/image-service'
import { IMAGE_SERVER } from './tools/declared-tools'

/** Listed here because the service that implements them is loaded later. */
const METHODS = [
  'image.list',
  'image.read',
  'image.readChunk',
  'image.saveGraph',
  'image.estimate',
  'image.run',
  'image.cancel',
  'image.pcs',
  'image.settings',
  'image.setSettings',
  'image.toDoc',
  'image.share',
  'image.models',
  'image.setKey',
  'image.clearKey',
  'image.setKeySource',
  'image.credits',
] as const

interface ImageNeeds extends Omit<ImageServiceNeeds, 'jobs'> {
  apps: Pick<AppStore, 'imageTools' | 'installed'>
  timelines(): Promise<TimelineService>
}

/**
 * Generation graphs. Their service is loaded at its first use, or at the start if the last quit interrupted a video
 * job.
 */
export const imageArea = (core: Core, { apps, timelines, ...needs }: ImageNeeds) => {
  const { approvals } = needs
  const jobs = fileIndex(path.join(core.dataDir, 'video-jobs.json'))
  const images = new LazyService(async () => {
    const { createImageService } = await import('./service/create-image-service')
    return createImageService(core, { ...needs, jobs })
  })

  const methods = Object.fromEntries(
    METHODS.map((name) => [name, async (params: never) => (await images.get()).handlers[name](params)]),
  ) as Handlers<Pick<ImageMethods, (typeof METHODS)[number]>>

  return {
    /** Loads the service on the first call. Other areas of the engine run nodes and use results through it. */
    service: async (): Promise<ImageService> => (await images.get()).service,
    methods: [methods],
    toolServers: [
      {
        ...IMAGE_SERVER,
        tool: 'image',
        available: (kind) => isOwn(kind) && apps.imageTools,
        server: async ({ key, cwd }) => {
          const [{ service }, { imageMcpFor }, { timelineTools }] = await Promise.all([
            images.get(),
            import('./tools/image-tools'),
            import('./tools/timeline-tools'),
          ])
          return imageMcpFor(IMAGE_SERVER.name, {
            ...{ service, sessionKey: key, cwd, video: apps.installed('video') },
            timelines: timelineTools({ timelines, sessionKey: key, cwd }),
          })
        },
      },
    ],
    permissionHooks: {
      toolEstimate: async (key, cwd, input) =>
        (await images.get()).service.requests.estimateLine(key, cwd, input),
    },
    sessionHooks: {
      handedOver: (from, to) => images.loaded?.service.runs.live.handOver(from, to),
      forgetConversation: (key) => images.loaded?.service.folders.forget(key),
    },
    workingAlone: () => (images.loaded?.service.runs.live.size ?? 0) > 0,
    /**
     * Closes this area's approval cards of the engine's previous run, since nothing waits for their answers any more.
     * Call it before any new card is created.
     */
    closeCards() {
      for (const approval of approvals.closeByToolPrefix(IMAGE_CARD_PREFIX, 'interrupted')) {
        core.emit({ type: 'approval.decided', approval })
      }
    },
    async start() {
      if (jobs.list().length > 0) (await images.get()).service.resumePending()
    },
    stop: images.stop,
  } satisfies Area & { service(): Promise<ImageService>; closeCards(): void }
}
