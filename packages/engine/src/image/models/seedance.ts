// BytePlus: a JSON API with one task for each clip.
import { type Fields, fields, finite, type ParamSpec, parseJson, text } from '@pelmoria/contract'
import type { CallContext, JobPoll, ModelAdapter, ModelParams } from '../flow/model-adapter'
import { roundUsd } from '../flow/usd'
import { cancelJob, jsonCall } from './ask-provider'
import { dataUri } from './media-json'
import { PRICE_PAGES, PROVIDER_URLS } from './provider-addresses'
import { withDetail } from './provider-detail'
import { MODEL_COPY } from './texts'
import { isJobId, videoAdapter } from './video-adapter'

const PROVIDER = 'BytePlus'
const FPS = 24
const AREA: Record<string, number | undefined> = {
  '480p': 854 * 480,
  '720p': 1280 * 720,
  '1080p': 1920 * 1080,
}
const USUAL_AREA = 1280 * 720
const USUAL_SECONDS = 5

interface Seedance {
  model: string
  label: string
  usdPerMTokens: number
  minS: number
  maxS: number
  /** Whether the model also makes sound. */
  audio: boolean
  note: string
}

const tokensOf = ({ resolution, duration }: ModelParams): number => {
  const seconds = Number(duration) > 0 ? Number(duration) : USUAL_SECONDS
  return Math.round(((AREA[String(resolution)] ?? USUAL_AREA) * FPS * seconds) / 1024)
}

const headersOf = ({ key }: CallContext) => ({ Authorization: `Bearer ${key}` })
const taskUrl = (id: string) => `${PROVIDER_URLS.byteplusTasks}/${id}`

const seedance = ({ model, label, usdPerMTokens, minS, maxS, audio, note }: Seedance): ModelAdapter => {
  const priceOf = (tokens: number) => (tokens * usdPerMTokens) / 1e6
  const params: Record<string, ParamSpec> = {
    resolution: { type: 'enum', values: Object.keys(AREA), default: '720p' },
    ratio: {
      type: 'enum',
      values: ['16:9', '9:16', '1:1', '4:3', '3:4', '21:9', 'adaptive'],
      default: '16:9',
    },
    duration: { type: 'int', min: minS, max: maxS, default: USUAL_SECONDS },
    ...(audio && { audio: { type: 'enum', values: ['on', 'off'], default: 'on' } }),
  }
  return videoAdapter({
    id: `byteplus/${model}`,
    provider: 'byteplus',
    label,
    note,
    maxInputImages: 2,
    params,
    modes: ['text', 'image'],
    priceSource: PRICE_PAGES.byteplus,
    estimate: (params) => priceOf(tokensOf(params)),
    async submit({ prompt, images, params }, context) {
      const frames = images.slice(0, 2).map((image, index) => ({
        type: 'image_url',
        image_url: { url: dataUri(image) },
        role: index === 0 ? 'first_frame' : 'last_frame',
      }))
      const body = {
        model,
        content: [{ type: 'text', text: prompt }, ...frames],
        ratio: String(params.ratio),
        duration: Number(params.duration),
        resolution: String(params.resolution),
        ...(audio && { generate_audio: params.audio !== 'off' }),
        watermark: false,
      }
      const { id } = await jsonCall(
        PROVIDER,
        PROVIDER_URLS.byteplusTasks,
        { method: 'POST', headers: headersOf(context), body },
        context,
      )
      if (!isJobId(id)) throw new Error(MODEL_COPY.noJob(PROVIDER))
      return JSON.stringify({ id, usdPerMTokens })
    },
    async poll(handle, context) {
      const { id } = fields(parseJson(handle))
      if (!isJobId(id)) return { state: 'failed', error: MODEL_COPY.badJob(PROVIDER) }
      const request = { method: 'GET', headers: headersOf(context) } as const
      const task = await jsonCall(PROVIDER, taskUrl(id), request, context)
      const tokens = finite(fields(task.usage).completion_tokens) ?? 0
      const seen = pollOf(task, context.key)
      return seen.state === 'done' && tokens > 0 ? { ...seen, costUsd: roundUsd(priceOf(tokens)) } : seen
    },
    async cancel(handle, context) {
      const { id } = fields(parseJson(handle))
      if (!isJobId(id)) throw new Error(MODEL_COPY.badJob(PROVIDER))
      await cancelJob(PROVIDER, taskUrl(id), { method: 'DELETE', headers: headersOf(context) }, context)
    },
  })
}

const pollOf = ({ status, content, error }: Fields, apiKey: string): JobPoll => {
  if (status === 'queued') return { state: 'running', note: MODEL_COPY.queued }
  if (status === 'failed' || status === 'expired' || status === 'cancelled') {
    const message = `${MODEL_COPY.videoFailed(PROVIDER)} (${status})`
    return { state: 'failed', error: withDetail(message, fields(error).message, apiKey) }
  }
  if (status !== 'succeeded') return { state: 'running' }
  const url = text(fields(content).video_url)
  return url
    ? { state: 'done', clips: [{ url }] }
    : { state: 'failed', error: MODEL_COPY.noVideoUrl(PROVIDER), isCharged: true }
}

export const SEEDANCE_MODELS: readonly ModelAdapter[] = [
  seedance({
    model: 'dreamina-seedance-2-0-260128',
    label: 'Seedance 2.0',
    usdPerMTokens: 7,
    minS: 4,
    maxS: 15,
    audio: true,
    note: '소리까지 · 첫/끝 장면 지정 · 가격은 추정(BytePlus 표 확인 필요)',
  }),
  seedance({
    model: 'seedance-1-0-pro-250528',
    label: 'Seedance 1.0 Pro',
    usdPerMTokens: 2.5,
    minS: 3,
    maxS: 12,
    audio: false,
    note: '소리 없음 · 싸고 빠름',
  }),
]
