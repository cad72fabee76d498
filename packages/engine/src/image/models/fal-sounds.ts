import { type Fields, fields, text } from '@pelmoria/contract'
import { bounded } from '../../core'
import type { MediaSource } from '../flow/media-bytes'
import type { CallContext, ModelAdapter } from '../flow/model-adapter'
import { audioAdapter, charactersOf, SOUND_PATIENCE } from './audio-adapter'
import { cancelAtFal, pollFal, submitToFal } from './fal-queue'
import { PRICE_PAGES } from './provider-addresses'
import { MODEL_COPY } from './texts'
import { type PollTimes, waitForWork } from './wait-for-work'

const CANCEL_MS = 3000

/** Runs one job at fal and waits for its result. If the caller stops, the job is cancelled. */
export const falQueue = async (
  endpoint: string,
  body: Fields,
  context: CallContext,
  patience: PollTimes,
): Promise<Fields> => {
  context.signal.throwIfAborted()
  // The submission ignores the caller's signal: an interrupted one may have created a job that costs money and that
  // nobody could cancel.
  const submitted = submitToFal(endpoint, body, { ...context, signal: AbortSignal.timeout(patience.waitMs) })
  try {
    const handle = await bounded(submitted, { signal: context.signal })
    return await waitForWork(() => pollFal(handle, context), context, patience)
  } catch (error) {
    const cancelled = submitted.then((handle) =>
      cancelAtFal(handle, { ...context, signal: AbortSignal.timeout(CANCEL_MS) }),
    )
    await bounded(cancelled, { ms: CANCEL_MS }).catch(() => {}) // report the first error
    throw error
  }
}

const falAudio = async (
  endpoint: string,
  body: Fields,
  context: CallContext,
): Promise<{ clips: MediaSource[] }> => {
  const { audio } = await falQueue(endpoint, body, context, SOUND_PATIENCE)
  const url = text(fields(audio).url)
  if (!url) throw new Error(MODEL_COPY.noSound('fal'))
  return { clips: [{ url }] }
}

const SPEECH = 'fal-ai/minimax/speech-2.6-hd'
const EFFECTS = 'fal-ai/elevenlabs/sound-effects/v2'
const MUSIC = 'fal-ai/elevenlabs/music'

export const FAL_SOUNDS: readonly ModelAdapter[] = [
  audioAdapter({
    id: 'fal/minimax-speech-2.6-hd',
    provider: 'fal',
    label: 'MiniMax Speech 2.6 HD (말 · fal)',
    note: '한국어에 강해요 · 1,000자에 $0.10 · <#0.5#>로 쉼',
    params: {
      language: {
        type: 'enum',
        values: ['auto', 'Korean', 'English', 'Japanese', 'Chinese'],
        default: 'auto',
      },
    },
    modes: ['speech'],
    priceSource: PRICE_PAGES.fal(SPEECH),
    estimate: (_, text) => (charactersOf(text) / 1000) * 0.1,
    generate: ({ prompt, params }, context) =>
      falAudio(SPEECH, { prompt, language_boost: params.language, output_format: 'url' }, context),
  }),
  audioAdapter({
    id: 'fal/elevenlabs-sound-effects-v2',
    provider: 'fal',
    label: 'ElevenLabs 효과음 v2 (fal)',
    note: '효과음 · 1초에 $0.002',
    params: { seconds: { type: 'int', min: 1, max: 22, default: 5 } },
    modes: ['sfx'],
    priceSource: PRICE_PAGES.fal(EFFECTS),
    estimate: ({ seconds }) => Number(seconds) * 0.002,
    generate: ({ prompt, params }, context) =>
      falAudio(EFFECTS, { text: prompt, duration_seconds: params.seconds }, context),
  }),
  audioAdapter({
    id: 'fal/elevenlabs-music',
    provider: 'fal',
    label: 'ElevenLabs Music (fal)',
    note: '길이를 정하는 음악 · 1분마다 $0.60 (올림)',
    params: {
      seconds: { type: 'int', min: 3, max: 600, default: 30 },
      instrumental: { type: 'enum', values: ['no', 'yes'], default: 'no' },
    },
    modes: ['music'],
    priceSource: PRICE_PAGES.fal(MUSIC),
    estimate: ({ seconds }) => Math.ceil(Number(seconds) / 60) * 0.6,
    generate: ({ prompt, params }, context) => {
      const body = {
        prompt,
        music_length_ms: Number(params.seconds) * 1000,
        force_instrumental: params.instrumental === 'yes',
      }
      return falAudio(MUSIC, body, context)
    },
  }),
]
