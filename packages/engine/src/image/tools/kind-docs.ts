/*
 * Collects the descriptions of node kinds that image_models adds to its list of models. Edit and
 * story kinds take their texts from the modules of those kinds, while the video texts are written
 * out here. The handler always sends the edit texts and adds the other two groups only where the
 * video app is installed.
 */
import { EDIT_KIND_DOCS } from '../kinds/edit/edit-kind-docs'
import { STORY_KIND_DOCS } from '../kinds/story/story-kinds'

/** Describes to agents the node kinds besides the basic ones. */
export const EDIT_DOCS: readonly string[] = Object.values(EDIT_KIND_DOCS)
/**
 * Only the values are used, so each text has to name its own kind.
 */
export const STORY_DOCS: readonly string[] = Object.values(STORY_KIND_DOCS)
/**
 * One entry covers a group of related kinds, and each entry becomes one bullet of the answer, so
 * it must stay on one line. Nothing ties these texts to the code of the kinds: a changed param or
 * port has to be changed here by hand.
 */
export const VIDEO_DOCS: readonly string[] = [
  'video_input { path } (MP4, MOV, WebM) → video; audio_input { path } (MP3, WAV, M4A, OGG) → audio; video_output { name }; port video, saves the finished clip.',
  'Video models (output "video") are priced per clip from their price per second, and each lists the nodes that it can do: text_to_video (port prompt), image_to_video (ports prompt and image: the first picture is the first frame, a second one the last), video_extend and foley (port video, prompt optional), video_edit (ports prompt, video, and image for references). They take { prompt?, and the model’s params }. A clip that is sent to a model may have 40 MB: trim it first.',
  'Sound models (output "audio"): text_to_speech, music, sound_effect { prompt?, and the model’s params }; port prompt → audio.',
  'Free, with this PC’s ffmpeg (missing: the person installs it in 앱 › VideoPelmoria): trim { start?, end or seconds }; concat (port video, several, in edge order); last_frame → image, the start of a next shot that continues this one; add_audio { offset?, volume? } (ports video and audio); extract_audio; mix_audio { volumes?, offsets?, seconds? } (port audio, several; one number for each edge).',
  'blender_image and blender_video render previs with this PC’s Blender, free: { template: still | orbit | dolly, script?, scene?: a .blend file, models?: up to 8 .glb .gltf .fbx .obj .stl .ply files, frames, fps, width, height, engine: eevee | workbench | cycles, samples, pass: color | depth | normal, timeout_s }, and stills (frame numbers) for blender_image. A script is bpy Python that shapes the scene through the object W.',
]
