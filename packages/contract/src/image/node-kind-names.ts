/** The kinds of nodes in a generation graph, in the order in which messages list them. */
export const NODE_KIND_NAMES = [
  'input',
  'prompt',
  'generate',
  'resize',
  'crop',
  'output',
  'mask',
  'cutout',
  'inpaint',
  'outpaint',
  'remove_bg',
  'composite',
  'text',
  'adjust',
  'upscale',
  'card',
  'shot',
  'video_input',
  'audio_input',
  'text_to_video',
  'image_to_video',
  'video_extend',
  'video_edit',
  'foley',
  'trim',
  'concat',
  'last_frame',
  'add_audio',
  'extract_audio',
  'mix_audio',
  'text_to_speech',
  'music',
  'sound_effect',
  'blender_image',
  'blender_video',
  'video_output',
] as const
export type NodeKindName = (typeof NODE_KIND_NAMES)[number]

/** Nodes that call a video model. */
export const VIDEO_MODEL_KINDS = [
  'text_to_video',
  'image_to_video',
  'video_extend',
  'video_edit',
  'foley',
] as const satisfies NodeKindName[]

/** Nodes that call a sound model. */
export const AUDIO_MODEL_KINDS = ['text_to_speech', 'music', 'sound_effect'] as const satisfies NodeKindName[]

export const BLENDER_KINDS = ['blender_image', 'blender_video'] as const satisfies NodeKindName[]

/** Nodes that hold a film's shots and cards. */
export const STORY_KINDS = ['shot', 'card'] as const satisfies NodeKindName[]

/** A graph with one of these nodes, or with a story node, is a video graph. */
export const VIDEO_KINDS = [
  'video_input',
  ...VIDEO_MODEL_KINDS,
  'trim',
  'concat',
  'last_frame',
  'add_audio',
  'extract_audio',
  'mix_audio',
  ...AUDIO_MODEL_KINDS,
  ...BLENDER_KINDS,
  'video_output',
] as const satisfies NodeKindName[]

/** Whether the list contains `kind`, which may be any text. Narrows its type. */
export const isOneOf = <T extends string>(kinds: readonly T[], kind: string): kind is T =>
  (kinds as readonly string[]).includes(kind)
