import type { ParamSpec } from '@pelmoria/contract'
import type { Sleep } from './default-sleep'
import type { MediaBytes, MediaSource } from './media-bytes'

/** Validated parameters: every parameter of the model has a value. */
export type ModelParams = Record<string, string | number>

/** Sends a request without a time limit of its own, since answers can take long. */
export type ModelFetch = (url: string, init?: RequestInit) => Promise<Response>

export interface CallContext {
  /** The provider's key; empty for a model that needs none. */
  key: string
  fetch: ModelFetch
  signal: AbortSignal
  sleep?: Sleep
}

export interface ModelRequest {
  prompt: string
  images: MediaBytes[]
  params: ModelParams
  /** A PNG whose transparent pixels mark the area to change, for models with `masks`. */
  mask?: MediaBytes
}

export interface MadeImages {
  images: MediaBytes[]
  costUsd: number
  /** The price of requests whose answers were lost, on top of `costUsd`. Credits report no charge for them. */
  lostUsd?: number
}

/** A model that a graph can call. */
export interface ModelAdapter {
  /** "provider/model". */
  id: string
  provider: string
  label: string
  note?: string
  /** Accepts input pictures. */
  edits: boolean
  /** Accepts a mask as a separate picture. */
  masks?: boolean
  /** Can make a transparent background. */
  transparent?: boolean
  maxInputImages: number
  params: Record<string, ParamSpec>
  /** In US dollars. */
  estimate(request: ModelRequest): number
  call(request: ModelRequest, context: CallContext): Promise<MadeImages>
  /** Runs on this PC. */
  where?: 'local'
  /** What the model makes; undefined for pictures. */
  output?: 'video' | 'audio'
  video?: VideoModelApi
  audio?: SoundModelApi
}

export type VideoMode = 'text' | 'image' | 'extend' | 'edit' | 'foley'

export interface VideoRequest {
  mode: VideoMode
  prompt: string
  images: MediaBytes[]
  params: ModelParams
  /** The clip to extend, edit or add sound to. */
  video?: MediaBytes
  /** The length of `video`, if known; some models charge by it. */
  inputSeconds?: number
}

export type VideoPoll =
  | { state: 'running'; note?: string }
  | { state: 'failed'; error: string }
  | { state: 'done'; videos: MediaSource[]; costUsd?: number }

/** A video model accepts a job and works for minutes. `submit` returns the job's handle, a short JSON text. */
export interface VideoModelApi {
  modes: readonly VideoMode[]
  priceSource: string
  /** `inputSeconds` is the length of the clip that is sent, if known. */
  estimate(params: ModelParams, mode: VideoMode, extra?: { inputSeconds?: number }): number
  submit(request: VideoRequest, context: CallContext): Promise<string>
  poll(handle: string, context: CallContext): Promise<VideoPoll>
  /** Cancels a job; rejects if the job could not be stopped. Undefined if the model has no way to cancel. */
  cancel?(handle: string, context: CallContext): Promise<void>
  /** Headers for downloading a finished clip from this address. */
  downloadHeaders?(url: string, key: string): Record<string, string> | undefined
}

export type SoundMode = 'speech' | 'music' | 'sfx'

export interface SoundRequest {
  mode: SoundMode
  prompt: string
  params: ModelParams
}

export interface SoundModelApi {
  modes: readonly SoundMode[]
  priceSource: string
  estimate(params: ModelParams, text: string): number
  generate(request: SoundRequest, context: CallContext): Promise<{ clips: MediaSource[]; costUsd?: number }>
}
