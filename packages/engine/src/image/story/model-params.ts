/*
 * Translates a wanted aspect ratio or clip length into parameters that the given model lists in
 * its own specs. A wish that the model has no parameter for gives empty parameters instead of an
 * error, so callers can merge the result without a check.
 */
import { clamp } from '@pelmoria/contract'
import type { ModelAdapter, ModelParams } from '../flow/model-adapter'
import { ASPECT_SIZE } from './story-record'

const FRAMES_PER_SECOND = 16

const offers = ({ params }: ModelAdapter, name: string, value: string): boolean => {
  const spec = params[name]
  return spec?.type === 'enum' && spec.values.includes(value)
}

/** The parameters that request an aspect ratio. Empty if the model has none. */
export const aspectParams = (model: ModelAdapter, aspect: string | undefined): ModelParams => {
  if (aspect === undefined) return {}
  const name = ['aspect_ratio', 'ratio'].find((ratio) => offers(model, ratio, aspect))
  if (name) return { [name]: aspect }
  const size = ASPECT_SIZE[aspect] ?? ''
  return offers(model, 'size', size) ? { size } : {}
}

/** The parameters that request a length, and the length that the model will make. Null if the model chooses it. */
export const durationParams = (
  { params }: ModelAdapter,
  want: number,
): { params: ModelParams; seconds: number | null } => {
  const { duration, num_frames: frames } = params
  if (duration?.type === 'int') {
    const seconds = clamp(Math.round(want), duration.min, duration.max)
    return { params: { duration: seconds }, seconds }
  }
  if (duration) {
    const distance = (value: string) => Math.abs(Number(value) - want)
    // A tie keeps the earlier value: with the choices 5 and 10, a wish of 7.5 s gives 5 and a wish
    // of 8 s gives 10.
    const nearest = duration.values.reduce((best, value) => (distance(value) < distance(best) ? value : best))
    return { params: { duration: nearest }, seconds: Number(nearest) }
  }
  if (frames?.type === 'int') {
    // The count is one more than seconds times rate, so 5 s is 81 frames. A wish of 12 s gives
    // 193, which a maximum of 161 limits to 10 s.
    const count = clamp(Math.round(want * FRAMES_PER_SECOND) + 1, frames.min, frames.max)
    const seconds = Math.round(((count - 1) / FRAMES_PER_SECOND) * 10) / 10
    return { params: { num_frames: count }, seconds }
  }
  return { params: {}, seconds: null }
}
