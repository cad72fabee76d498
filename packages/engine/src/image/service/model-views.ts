/*
 * Turns a model adapter into the plain record that is shown for it, adding a typical price and
 * whether the model can be paid for with the current keys.
 */
import type { ImageModelView } from '@pelmoria/contract'
import type { ModelAdapter, ModelParams } from '../flow/model-adapter'
import { roundUsd } from '../flow/usd'
import { needsKey } from '../keys/payment'
import { VIDEO_MODE_KINDS } from '../kinds/media/video-models'
import { AUDIO_MODE_KINDS } from '../kinds/sound/sound-kinds'
import type { ModelKeys } from './model-keys'

/**
 * For example, a parameter `size` whose spec has the default `a` gives `{ size: 'a' }`.
 */
const defaultsOf = ({ params }: ModelAdapter): ModelParams =>
  Object.fromEntries(Object.entries(params).map(([name, spec]) => [name, spec.default]))

/** A model as pages and agents see it. */
export const modelView = (model: ModelAdapter, keys: ModelKeys): ImageModelView => {
  const { id, provider, label, edits, params, note, where, output, video, audio } = model
  // The price is the estimate for an empty prompt without images. A picture model has no `output`,
  // so with credits chosen it counts as `keySet` even without a stored key, while a model with
  // `output` that needs a key still lacks one. `audio` is spread last, so its `priceSource` would
  // win over that of `video`.
  return {
    id,
    provider,
    label,
    edits,
    params,
    defaultUsd: roundUsd(model.estimate({ prompt: '', images: [], params: defaultsOf(model) })),
    ...(note && { note }),
    ...(where && { where }),
    // Credits pay only for pictures.
    keySet: !needsKey(model) || keys.hasKey(provider) || (!output && keys.credited(provider)),
    ...(output && { output }),
    ...(video && {
      videoNodes: video.modes.map((mode) => VIDEO_MODE_KINDS[mode]),
      priceSource: video.priceSource,
    }),
    ...(audio && {
      audioNodes: audio.modes.map((mode) => AUDIO_MODE_KINDS[mode]),
      priceSource: audio.priceSource,
    }),
  }
}
