import type { ModelAdapter } from '../flow/model-adapter'
import { FAL_SOUNDS } from './fal-sounds'
import { GOOGLE_SOUNDS } from './google-sounds'

export const AUDIO_MODELS: readonly ModelAdapter[] = [...GOOGLE_SOUNDS, ...FAL_SOUNDS]
