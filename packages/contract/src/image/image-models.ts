import type { NodeKindName } from './node-kind-names'

/** A parameter of a model. */
export type ParamSpec =
  | { type: 'enum'; values: readonly string[]; default: string }
  | { type: 'int'; min: number; max: number; default: number }

export const IMAGE_PROVIDERS = ['openai', 'google'] as const
export type ImageProvider = (typeof IMAGE_PROVIDERS)[number]
export const VIDEO_PROVIDERS = ['byteplus', 'kling', 'fal'] as const
export type VideoProvider = (typeof VIDEO_PROVIDERS)[number]

/** The person's own key, or prepaid credits. */
export type KeySource = 'byok' | 'credits'

/** A model as pages and agents see it. */
export interface ImageModelView {
  id: string
  provider: string
  label: string
  /** It takes pictures and changes them. */
  edits: boolean
  params: Record<string, ParamSpec>
  /** Price of one call with default parameters. */
  defaultUsd: number
  note?: string
  /** It runs on this PC. */
  where?: 'local'
  /** A key or credits are there, or none is needed. */
  keySet: boolean
  /** Absent for pictures. */
  output?: 'video' | 'audio'
  videoNodes?: NodeKindName[]
  audioNodes?: NodeKindName[]
  /** The provider's price page. */
  priceSource?: string
}

export interface ModelList {
  models: ImageModelView[]
  keys: { provider: ImageProvider; set: boolean; source: KeySource }[]
  videoKeys: { provider: VideoProvider; set: boolean }[]
}
