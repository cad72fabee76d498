import type { ModelAdapter } from '../flow/model-adapter'
import { FAL_VIDEO_MODELS } from './fal-videos'
import { GOOGLE_VIDEO } from './google-video'
import { KLING } from './kling'
import { SEEDANCE_MODELS } from './seedance'

export const VIDEO_MODELS: readonly ModelAdapter[] = [
  GOOGLE_VIDEO,
  ...SEEDANCE_MODELS,
  KLING,
  ...FAL_VIDEO_MODELS,
]
