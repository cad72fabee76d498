import { type Fields, fields } from '@pelmoria/contract'
import type { MediaSource } from '../flow/media-bytes'
import type { CallContext, ModelAdapter } from '../flow/model-adapter'
import { sniffMedia } from '../media/media-types'
import { audioAdapter, charactersOf, SOUND_PATIENCE } from './audio-adapter'
import {
  fetchInteraction,
  GOOGLE,
  googleHeaders,
  interact,
  isAtGoogle,
  isInteractionId,
} from './google-interactions'
import { audiosIn } from './media-in-answers'
import { paidWork } from './paid-work'
import { PRICE_PAGES } from './provider-addresses'
import { withDetail } from './provider-detail'
import { MODEL_COPY } from './texts'
import { retryPaidRequest, type WorkState, waitForWork } from './wait-for-work'

const REDIRECTS_MAX = 5

/** Makes a sound with a model of Google, and waits until it is finished. */
export const interaction = async (
  body: Fields,
  costUsd: number,
  context: CallContext,
): Promise<MediaSource[]> => {
  const begun = await interact(body, context)
  const unread = [begun] // the first answer may already contain the result
  const readState = async () =>
    workOf(unread.pop() ?? (await fetchInteraction(String(begun.id), context)), context.key)
  const answer = await waitForWork(readState, context, SOUND_PATIENCE)
  const [sound] = audiosIn(answer)
  if (!sound) throw new Error(MODEL_COPY.noSound(GOOGLE) + MODEL_COPY.perhapsFiltered)
  const fetched = () => retryPaidRequest(() => fetchAtGoogle(sound, context), context, SOUND_PATIENCE.pollMs)
  return [await paidWork(costUsd, fetched)]
}

const workOf = (answer: Fields, key: string): WorkState<Fields> => {
  const { status, id, error } = answer
  if (!status || status === 'completed') return { state: 'done', result: answer }
  if (status === 'failed' || status === 'cancelled')
    return { state: 'failed', error: withDetail(MODEL_COPY.soundFailed, fields(error).message, key) }
  return isInteractionId(id) ? { state: 'running' } : { state: 'failed', error: MODEL_COPY.noJob(GOOGLE) }
}

/** Downloads a sound from Google, which requires the key. Other addresses are left to the run's own download. */
const fetchAtGoogle = async (
  sound: MediaSource,
  context: CallContext,
  redirects = REDIRECTS_MAX,
): Promise<MediaSource> => {
  if (!('url' in sound) || !isAtGoogle(sound.url)) return sound
  const { fetch, key, signal } = context
  const answer = await fetch(sound.url, { headers: googleHeaders(key), redirect: 'manual', signal })
  if (answer.ok) {
    const data = Buffer.from(await answer.arrayBuffer())
    return { mediaType: sniffMedia(data) ?? 'audio/mpeg', data }
  }
  await answer.body?.cancel()
  const next = answer.headers.get('location')
  if (!next || redirects === 0) throw new Error(MODEL_COPY.soundNotFetched(answer.status))
  return fetchAtGoogle({ url: new URL(next, sound.url).href }, context, redirects - 1)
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
  async generate({ prompt, params }, context) {
    const body = {
      model: SPEECH_MODEL,
      input: [{ type: 'user_input', content: [{ type: 'text', text: prompt }] }],
      response_format: { type: 'audio' },
      generation_config: { speech_config: [{ voice: params.voice }] },
    }
    return { clips: await interaction(body, speechUsd(prompt), context) }
  },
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
    async generate({ prompt }, context) {
      const body = { model, input: prompt, response_format: { type: 'audio' } }
      return { clips: await interaction(body, usd, context), costUsd: usd }
    },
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
