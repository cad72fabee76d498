import type { ParamSpec } from '@pelmoria/contract'
import type { Sleep } from './default-sleep'
import type { MediaBytes, MediaSource } from './media-bytes'

/** Complete and checked: every parameter of the model has a value. */
export type ModelParams = Record<string, string | number>

/** Sends a request. Long answers must not run into a limit of the client's own. */
export type ModelFetch = (url: string, init?: RequestInit) => Promise<Response>

export interface CallContext {
  /** Of the provider; empty for a model that needs none. */
  key: string
  fetch: ModelFetch
  signal: AbortSignal
  sleep?: Sleep
}

export interface ModelRequest {
  prompt: string
  images: MediaBytes[]
  params: ModelParams
  /** A PNG whose transparent pixels mark what is to change; for models with `masks`. */
  mask?: MediaBytes
}

export interface MadeImages {
  images: MediaBytes[]
  costUsd: number
}

/** A model that a graph can call. */
export interface ModelAdapter {
  /** "provider/model". */
  id: string
  provider: string
  label: string
  note?: string
  /** It takes input pictures. */
  edits: boolean
  /** It takes a mask as such. */
  masks?: boolean
  /** It can make a transparent background. */
  transparent?: boolean
  maxInputImages: number
  params: Record<string, ParamSpec>
  /** In US dollars. */
  estimate(request: ModelRequest): number
  call(request: ModelRequest, context: CallContext): Promise<MadeImages>
  /** It runs on this PC. */
  where?: 'local'
  /** Absent for pictures. */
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
  /** Its length, where it is known; some models charge by it. */
  inputSeconds?: number
}

export type VideoPoll =
  | { state: 'running'; note?: string }
  | { state: 'failed'; error: string }
  | { state: 'done'; videos: MediaSource[]; costUsd?: number }

/** A video model takes a job and works for minutes. A job's handle is a short JSON text. */
export interface VideoModelApi {
  modes: readonly VideoMode[]
  priceSource: string
  /** `inputSeconds` is the length of the clip that is sent, where it is known. */
  estimate(params: ModelParams, mode: VideoMode, extra?: { inputSeconds?: number }): number
  submit(request: VideoRequest, context: CallContext): Promise<string>
  poll(handle: string, context: CallContext): Promise<VideoPoll>
  /** Fails when the job goes on. Absent where every job does. */
  cancel?(handle: string, context: CallContext): Promise<void>
  /** For fetching a finished clip from this address. */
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
