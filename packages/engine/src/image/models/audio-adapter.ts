import type { ParamSpec } from '@pelmoria/contract'
import type { ModelAdapter, SoundModelApi } from '../flow/model-adapter'
import { roundUsd } from '../flow/usd'

/** Most sounds take only seconds. */
const POLL_MS = 1500

/** The list of models shows the price for a text of this length. */
const USUAL_TEXT = 'x'.repeat(300)

interface SoundModel extends SoundModelApi {
  id: string
  provider: 'google' | 'fal'
  label: string
  note?: string
  params: Record<string, ParamSpec>
}

export const audioAdapter = ({ id, provider, label, note, params, ...audio }: SoundModel): ModelAdapter => {
  const estimate: SoundModelApi['estimate'] = (...request) => roundUsd(audio.estimate(...request))
  return {
    id,
    provider,
    label,
    ...(note && { note }),
    edits: false,
    maxInputImages: 0,
    params,
    output: 'audio',
    estimate: ({ params }) => estimate(params, USUAL_TEXT),
    async call() {
      throw new Error(`${id} is a sound model: use a text_to_speech / music / sound_effect node`)
    },
    audio: { pollMs: POLL_MS, ...audio, estimate },
  }
}

/** Counts code points, by which providers charge text. */
export const charactersOf = (text: string): number => [...text].length
