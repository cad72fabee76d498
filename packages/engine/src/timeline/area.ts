import type { TimelineMethods } from '@pelmoria/contract'
import type { Area } from '../area'
import { type Core, type Handlers, Stopped } from '../core'
import type { FfmpegRunner, ImageService } from '../image'
import type { SessionManager } from '../sessions'
import type { TimelineService } from './timeline-service'

interface TimelineNeeds {
  sessions: Pick<SessionManager, 'existing'>
  ffmpeg(): FfmpegRunner | undefined
  /** The image service: its graphs create media, and its worker threads draw texts. */
  images(): Promise<ImageService>
}

/** Video timelines: their checks, frames, exports, media and subtitles. The service is loaded on first use. */
export const timelineArea = ({ emit, clock, log }: Core, { sessions, ffmpeg, images }: TimelineNeeds) => {
  let loading: Promise<TimelineService> | undefined
  let loaded: TimelineService | undefined
  let stopped = false

  const service = (): Promise<TimelineService> => {
    if (stopped) return Promise.reject(new Stopped())
    loading ??= import('./timeline-service').then(({ TimelineService }) => {
      loaded = new TimelineService({
        ...{ emit, clock, log, ffmpeg },
        nodeFiles: async (cwd) => (await images()).nodeFiles(cwd),
        pixels: async () => (await images()).deps.pixels,
      })
      return loaded
    })
    return loading
  }
  const cwdOf = (key: string): string => sessions.existing(key).cwd

  const methods: Handlers<TimelineMethods> = {
    'timeline.check': async ({ sessionKey, name }) => {
      const cwd = cwdOf(sessionKey)
      return (await service()).check(cwd, name)
    },
    'timeline.frames': async ({ sessionKey, name, at, width }) => {
      const cwd = cwdOf(sessionKey)
      return (await service()).frames(cwd, name, at, width)
    },
    'timeline.export': async ({ sessionKey, name }) => {
      const cwd = cwdOf(sessionKey)
      const { id } = await (await service()).export(sessionKey, cwd, name)
      return { id }
    },
    'timeline.peaks': async ({ sessionKey, name, media }) => {
      const cwd = cwdOf(sessionKey)
      return (await service()).peaks(cwd, name, media)
    },
    'timeline.readChunk': async ({ sessionKey, name, media, offset }) => {
      const cwd = cwdOf(sessionKey)
      return (await service()).readChunk(cwd, name, media, offset)
    },
    'timeline.srt': async ({ sessionKey, file, fps }) => {
      const cwd = cwdOf(sessionKey)
      return (await service()).srt(cwd, file, fps)
    },
  }

  return {
    /** For the agents' tools. */
    service,
    methods: [methods],
    sessionHooks: { handedOver: (from, to) => loaded?.exports.handOver(from, to) },
    workingAlone: () => (loaded?.exports.size ?? 0) > 0,
    async stop() {
      stopped = true
      await (await loading)?.stop()
    },
  } satisfies Area & { service(): Promise<TimelineService> }
}
