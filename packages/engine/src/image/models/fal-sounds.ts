import type { ModelAdapter } from '../flow/model-adapter'
import { audioAdapter, charactersOf } from './audio-adapter'
import { falJobs, submitToFal } from './fal-queue'
import { PRICE_PAGES } from './provider-addresses'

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
    submit: ({ prompt, params }, context) =>
      submitToFal(SPEECH, { prompt, language_boost: params.language, output_format: 'url' }, context),
    ...falJobs('audio'),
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
    submit: ({ prompt, params }, context) =>
      submitToFal(EFFECTS, { text: prompt, duration_seconds: params.seconds }, context),
    ...falJobs('audio'),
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
    submit({ prompt, params }, context) {
      const body = {
        prompt,
        music_length_ms: Number(params.seconds) * 1000,
        force_instrumental: params.instrumental === 'yes',
      }
      return submitToFal(MUSIC, body, context)
    },
    ...falJobs('audio'),
  }),
]
