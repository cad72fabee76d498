import type { ModelAdapter } from '../flow/model-adapter'
import { LOCAL_KNOWN } from '../local/local-adapter'
import { AUDIO_MODELS } from './audio-models'
import { GOOGLE_MODELS } from './google-images'
import { OPENAI_MODELS } from './openai-images'
import { VIDEO_MODELS } from './video-models'

/** The cloud's picture models. */
export const IMAGE_MODELS: readonly ModelAdapter[] = [...OPENAI_MODELS, ...GOOGLE_MODELS]

/** All cloud models. */
export const FLOW_MODELS: readonly ModelAdapter[] = [...IMAGE_MODELS, ...VIDEO_MODELS, ...AUDIO_MODELS]

/** Every model that a graph may name. Local models are included whether or not they are installed. */
export const KNOWN_MODELS: readonly ModelAdapter[] = [...FLOW_MODELS, ...LOCAL_KNOWN]

export const modelById = (
  id: unknown,
  models: readonly ModelAdapter[] = IMAGE_MODELS,
): ModelAdapter | undefined => models.find((model) => model.id === id)
