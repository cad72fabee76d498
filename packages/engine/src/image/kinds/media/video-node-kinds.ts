import { BLENDER_NODE_KINDS } from '../blender/blender-kinds'
import { SOUND_NODE_KINDS } from '../sound/sound-kinds'
import { STORY_NODE_KINDS } from '../story/story-kinds'
import { FFMPEG_KINDS } from './ffmpeg-kinds'
import { MEDIA_INPUT_KINDS, VIDEO_OUTPUT_KIND } from './file-kinds'
import { VIDEO_MODEL_NODE_KINDS } from './video-models'

/** The kinds of the video app. */
export const VIDEO_NODE_KINDS = {
  ...STORY_NODE_KINDS,
  ...MEDIA_INPUT_KINDS,
  ...VIDEO_MODEL_NODE_KINDS,
  ...FFMPEG_KINDS,
  ...SOUND_NODE_KINDS,
  ...BLENDER_NODE_KINDS,
  ...VIDEO_OUTPUT_KIND,
}
