import type { Fields } from '@pelmoria/contract'
import type { CallContext, FinishedJob, ModelAdapter } from '../flow/model-adapter'
import { audioAdapter, charactersOf } from './audio-adapter'
import {
  GOOGLE,
  googleJobs,
  handleOf,
  type InteractionReader,
  interact,
  interactionState,
} from './google-interactions'
import { audiosIn } from './media-in-answers'
import { PRICE_PAGES } from './provider-addresses'
import { MODEL_COPY } from './texts'

const SOUND: InteractionReader = {
  clipsIn: audiosIn,
  failed: MODEL_COPY.soundFailed,
  empty: MODEL_COPY.noSound(GOOGLE),
}

/** Orders a sound. Google mostly answers with the sound itself. */
const orderSound = async (body: Fields, context: CallContext): Promise<string | FinishedJob> => {
  const answer = await interact(body, context)
  const seen = interactionState(answer, context.key, SOUND)
  if (seen.state === 'failed') throw new Error(seen.error)
  return seen.state === 'done' ? seen : handleOf(answer)
}

const SPEECH_MODEL = 'gemini-3.8-flash-tts'
const SPEECH_TOKENS_PER_SECOND = 25
const USD_PER_SPEECH_TOKEN = 18 / 1e6
const USD_PER_CHARACTER = 1 / 1e6
const CHARACTERS_PER_SECOND = 4

const GEMINI_VOICES = `
  Kore Puck Zephyr Charon Fenrir Leda Orus Aoede Callirrhoe Autonoe Enceladus Iapetus Umbriel Algieba Despina Erinome
  Algenib Rasalgethi Laomedeia Achernar Alnilam Schedar Gacrux Pulcherrima Achird Zubenelgenubi Vindemiatrix Sadachbia
  Sadaltager Sulafat
`
  .trim()
  .split(/\s+/)

const speechUsd = (text: string): number => {
  const characters = charactersOf(text)
  const seconds = Math.max(1, characters / CHARACTERS_PER_SECOND)
  return seconds * SPEECH_TOKENS_PER_SECOND * USD_PER_SPEECH_TOKEN + characters * USD_PER_CHARACTER
}

const speech = audioAdapter({
  id: `google/${SPEECH_MODEL}`,
  provider: 'google',
  label: 'Gemini 3.8 Flash TTS (말)',
  note: '한국어 포함 130여 개 언어 · 말투는 프롬프트에 적어요 ("밝고 친근하게: …")',
  params: { voice: { type: 'enum', values: GEMINI_VOICES, default: 'Kore' } },
  modes: ['speech'],
  priceSource: PRICE_PAGES.google,
  estimate: (_, text) => speechUsd(text),
  submit({ prompt, params }, context) {
    const body = {
      model: SPEECH_MODEL,
      input: [{ type: 'user_input', content: [{ type: 'text', text: prompt }] }],
      response_format: { type: 'audio' },
      generation_config: { speech_config: [{ voice: params.voice }] },
    }
    return orderSound(body, context)
  },
  ...googleJobs(SOUND),
})

const lyria = (model: string, label: string, usd: number, note: string): ModelAdapter =>
  audioAdapter({
    id: `google/${model}`,
    provider: 'google',
    label,
    note,
    params: {},
    modes: ['music'],
    priceSource: PRICE_PAGES.google,
    estimate: () => usd,
    submit: ({ prompt }, context) =>
      orderSound({ model, input: prompt, response_format: { type: 'audio' } }, context),
    ...googleJobs(SOUND),
  })

export const GOOGLE_SOUNDS: readonly ModelAdapter[] = [
  speech,
  lyria('lyria-3.5', 'Lyria 3.5 (음악 · 한 곡)', 0.08, '가사·구성까지 있는 몇 분짜리 곡 · 곡마다 $0.08'),
  lyria(
    'lyria-3-clip-preview',
    'Lyria 3 Clip (음악 · 30초)',
    0.04,
    '30초 곡 · 곡마다 $0.04 · 광고·쇼츠 배경에 알맞아요',
  ),
]
