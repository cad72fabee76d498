import type { BlenderToolDeps } from './blender/blender-tool'
import type { FfmpegToolDeps } from './ffmpeg/ffmpeg-tool'
import type { ModelFetch } from './flow/model-adapter'

/** What the shell provides for ffmpeg and Blender, and what tests replace. */
export interface VideoToolsWorld {
  /** Sends the requests of the image service: to the providers of models, and for downloads. */
  imageFetch?: ModelFetch
  videoFfmpeg?: Partial<FfmpegToolDeps>
  videoBlender?: BlenderToolDeps
  /** Where the build has put the script that Blender runs. */
  blenderScript?: string
}
