/*
 * Connects the `timeline.*` calls to the timeline service. Each handler turns the session key into
 * that session's folder and passes it on with the rest of the request, so a caller never names a
 * folder itself. The service is created on first use, while the session hook and the busy check
 * look only at one that is already loaded: before that there can be no export to hand over or to
 * wait for.
 */
import type { TimelineMethods } from '@pelmoria/contract'
import type { Area } from '../area'
import { type Core, type Handlers, LazyService } from '../core'
import type { FfmpegRunner, ImageService } from '../image'
import type { SessionManager } from '../sessions'
import type { TimelineService } from './timeline-service'

interface TimelineNeeds {
  sessions: Pick<SessionManager, 'existing'>
  /**
   * A function, so the runner can be looked up when it is needed; callers must handle undefined.
   */
  ffmpeg(): FfmpegRunner | undefined
  /** The image service: its graphs create media, and its worker threads draw texts. */
  images(): Promise<ImageService>
}

/** Video timelines: their checks, frames, exports, media and subtitles. The service is loaded on first use. */
export const timelineArea = ({ emit, clock, log }: Core, { sessions, ffmpeg, images }: TimelineNeeds) => {
  // The import inside the callback delays loading the module until the first `get`. The import at
  // the top is for the type alone and loads nothing.
  const timelines = new LazyService(async () => {
    const { TimelineService } = await import('./timeline-service')
    return new TimelineService({
      ...{ emit, clock, log, ffmpeg },
      // `images()` is called inside the callbacks, so creating the timeline service does not yet
      // ask for the image service.
      nodeFiles: async (cwd) => (await images()).nodeFiles(cwd),
      pixels: async () => (await images()).deps.pixels,
    })
  })
  const cwdOf = (key: string): string => sessions.existing(key).cwd

  const methods: Handlers<TimelineMethods> = {
    'timeline.check': async ({ sessionKey, name }) => {
      // Read before the await, so a failed session lookup ends the call without loading the
      // service. The other handlers keep the same order.
      const cwd = cwdOf(sessionKey)
      return (await timelines.get()).check(cwd, name)
    },
    'timeline.frames': async ({ sessionKey, name, at, width }) => {
      const cwd = cwdOf(sessionKey)
      return (await timelines.get()).frames(cwd, name, at, width)
    },
    'timeline.export': async ({ sessionKey, name }) => {
      const cwd = cwdOf(sessionKey)
      // Returns just the id, while the film is still being made; progress and the outcome follow
      // as `timeline.export` events.
      const { id } = await (await timelines.get()).export(sessionKey, cwd, name)
      return { id }
    },
    'timeline.peaks': async ({ sessionKey, name, media }) => {
      const cwd = cwdOf(sessionKey)
      return (await timelines.get()).peaks(cwd, name, media)
    },
    'timeline.readChunk': async ({ sessionKey, name, media, offset }) => {
      const cwd = cwdOf(sessionKey)
      return (await timelines.get()).readChunk(cwd, name, media, offset)
    },
    'timeline.srt': async ({ sessionKey, file, fps }) => {
      const cwd = cwdOf(sessionKey)
      return (await timelines.get()).srt(cwd, file, fps)
    },
  }

  return {
    /** For the agents' tools. */
    service: timelines.get,
    methods: [methods],
    sessionHooks: { handedOver: (from, to) => timelines.loaded?.exports.handOver(from, to) },
    // Reads `loaded` and not `get`, so that asking whether work is going on does not load the
    // service. Without a service the count is 0.
    workingAlone: () => (timelines.loaded?.exports.size ?? 0) > 0,
    stop: timelines.stop,
  } satisfies Area & { service(): Promise<TimelineService> }
}
