import type { NodeKindName } from './node-kind-names'

/** A parameter of a model. */
export type ParamSpec =
  | { type: 'enum'; values: readonly string[]; default: string }
  | { type: 'int'; min: number; max: number; default: number }

export const IMAGE_PROVIDERS = ['openai', 'google'] as const
export type ImageProvider = (typeof IMAGE_PROVIDERS)[number]
export const VIDEO_PROVIDERS = ['byteplus', 'kling', 'fal'] as const
export type VideoProvider = (typeof VIDEO_PROVIDERS)[number]

/** "byok": the person's own API key. "credits": prepaid credits. */
export type KeySource = 'byok' | 'credits'

/** A model as pages and agents see it. */
export interface ImageModelView {
  id: string
  provider: string
  label: string
  /** The model can edit pictures. */
  edits: boolean
  params: Record<string, ParamSpec>
  /** Price of one call with default parameters. */
  defaultUsd: number
  note?: string
  /** The model runs on this PC. */
  where?: 'local'
  /** A key or credits are available, or none are needed. */
  keySet: boolean
  /** Missing for picture models. */
  output?: 'video' | 'audio'
  videoNodes?: NodeKindName[]
  audioNodes?: NodeKindName[]
  /** The web page with the provider's prices. */
  priceSource?: string
}

export interface ModelList {
  models: ImageModelView[]
  keys: { provider: ImageProvider; set: boolean; source: KeySource }[]
  videoKeys: { provider: VideoProvider; set: boolean }[]
}
