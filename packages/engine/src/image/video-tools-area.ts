/*
 * Creates the ffmpeg and Blender tools from the engine's core and the outside world, and offers
 * their status, install and remove calls as methods of the engine. The tools themselves are
 * returned too, for other areas to use, and `stop` ends both.
 */
import type { VideoToolMethods } from '@pelmoria/contract'
import type { ProgramNotes } from '../agents'
import type { Area } from '../area'
import type { Core, Handlers } from '../core'
import { BlenderTool } from './blender/blender-tool'
import { FfmpegTool } from './ffmpeg/ffmpeg-tool'
import type { VideoToolsWorld } from './video-tools-world'

/** The outside programs that make and inspect media. */
export const videoToolsArea = (
  { dataDir, emit, log }: Core,
  { world, notes }: { world: VideoToolsWorld; notes: ProgramNotes },
) => {
  // The spread comes last, so a value given by the world replaces the one above it.
  const ffmpeg = new FfmpegTool({
    dataDir,
    fetch: world.imageFetch ?? fetch,
    emit: (status) => emit({ type: 'video.ffmpeg', status }),
    log: (kind, detail) => log(kind, null, detail),
    spawn: notes.start,
    ...world.videoFfmpeg,
  })
  const blender = new BlenderTool({
    renderScript: world.blenderScript,
    spawn: notes.start,
    ...world.videoBlender,
  })
  const methods: Handlers<VideoToolMethods> = {
    'video.ffmpeg.status': () => ffmpeg.status(),
    'video.ffmpeg.install': () => {
      // Not awaited, so the call answers at once. Only a later failure is swallowed here; an error
      // thrown directly, as when an install is already running, still reaches the caller.
      ffmpeg.install().catch(() => {}) // The status and its event tell how it ended.
      return { ok: true }
    },
    'video.ffmpeg.remove': async () => {
      // Awaited, unlike the install, so a failure to remove is the caller's error.
      await ffmpeg.remove()
      return { ok: true }
    },
    'video.blender.status': () => blender.status(),
  }
  return {
    ffmpeg,
    blender,
    methods: [methods],
    async stop() {
      await Promise.all([ffmpeg.stop(), blender.stop()])
    },
  } satisfies Area & { ffmpeg: FfmpegTool; blender: BlenderTool }
}
