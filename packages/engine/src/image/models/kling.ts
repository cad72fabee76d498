import { createHmac } from 'node:crypto'
import { type Fields, fields, parseJson, records, text } from '@pelmoria/contract'
import type { CallContext } from '../flow/model-adapter'
import { Refusal } from '../flow/refusal'
import { jsonCall } from './ask-provider'
import { Base64Text } from './media-json'
import { PRICE_PAGES, PROVIDER_URLS } from './provider-addresses'
import { detailOf, withDetail } from './provider-detail'
import { MODEL_COPY } from './texts'
import { isJobId, videoAdapter } from './video-adapter'

const PROVIDER = 'Kling'
const MODEL = 'kling-v3'
/** Prices per second. */
const STD_USD = 0.168
const PRO_USD = 0.224
const TOKEN_LIFE_S = 1800
/** A token is valid from this long before now, in case the provider's clock is behind. */
const TOKEN_EARLY_S = 5
/**
 * The HTTP statuses for the error codes of unknown jobs and of temporary trouble. The other codes are about the key, the
 * account or the request.
 */
const STATUS_OF = new Map<unknown, number>([
  [1203, 404],
  [1302, 429],
  [1303, 429],
  [5000, 500],
  [5001, 503],
  [5002, 504],
])

type Kind = 'text2video' | 'image2video'

/** The person's key is "AccessKey:SecretKey". */
export const klingKeys = (key: string): { access: string; secret: string } => {
  const [, access, secret] = /^([^:]+):(.+)$/s.exec(key) ?? []
  if (!access || !secret) throw new Error(MODEL_COPY.klingKey)
  return { access, secret }
}

/** The JSON Web Token that authenticates one request. */
export const klingJwt = (key: string, nowSeconds: number): string => {
  const { access, secret } = klingKeys(key)
  const now = Math.floor(nowSeconds)
  const claims = { iss: access, exp: now + TOKEN_LIFE_S, nbf: now - TOKEN_EARLY_S }
  const signed = [{ alg: 'HS256', typ: 'JWT' }, claims]
    .map((part) => Buffer.from(JSON.stringify(part)).toString('base64url'))
    .join('.')
  return `${signed}.${createHmac('sha256', secret).update(signed).digest('base64url')}`
}

/** Sends one request, with a new token. */
const sendRequest = async (method: 'GET' | 'POST', path: string, context: CallContext, body?: Fields) => {
  const headers = { Authorization: `Bearer ${klingJwt(context.key, Date.now() / 1000)}` }
  const url = `${PROVIDER_URLS.klingVideos}/${path}`
  const { code, message, data } = await jsonCall(PROVIDER, url, { method, headers, body }, context)
  if (code === undefined || code === 0) return fields(data)
  const why = detailOf(message, context.key) || `code ${code}`
  throw new Refusal(`${PROVIDER}: ${why}`, STATUS_OF.get(code))
}

export const KLING = videoAdapter({
  id: `kling/${MODEL}`,
  provider: 'kling',
  label: 'Kling 3',
  note: '움직임이 자연스러움 · 키는 AccessKey:SecretKey · 가격은 fal 공개가 기준 상한',
  maxInputImages: 2,
  params: {
    mode: { type: 'enum', values: ['std', 'pro'], default: 'std' },
    aspect_ratio: { type: 'enum', values: ['16:9', '9:16', '1:1'], default: '16:9' },
    duration: { type: 'enum', values: ['5', '10'], default: '5' },
  },
  modes: ['text', 'image'],
  priceSource: PRICE_PAGES.kling,
  estimate: ({ mode, duration }) => (mode === 'pro' ? PRO_USD : STD_USD) * Number(duration),
  async submit({ prompt, images: [first, last], params }, context) {
    const kind: Kind = first ? 'image2video' : 'text2video'
    const { task_id: id } = await sendRequest('POST', kind, context, {
      model_name: MODEL,
      prompt,
      mode: params.mode,
      duration: String(params.duration),
      ...(first
        ? { image: new Base64Text(first.data), ...(last && { image_tail: new Base64Text(last.data) }) }
        : { aspect_ratio: String(params.aspect_ratio) }),
    })
    if (!isJobId(id)) throw new Error(MODEL_COPY.noJob(PROVIDER))
    return JSON.stringify({ id, kind })
  },
  async poll(handle, context) {
    const { id, kind } = fields(parseJson(handle))
    if (!isJobId(id)) return { state: 'failed', error: MODEL_COPY.badJob(PROVIDER) }
    const path: Kind = kind === 'image2video' ? kind : 'text2video'
    const task = await sendRequest('GET', `${path}/${id}`, context)
    if (task.task_status === 'submitted') return { state: 'running', note: MODEL_COPY.queued }
    if (task.task_status === 'failed') {
      const message = MODEL_COPY.videoFailed(PROVIDER)
      return { state: 'failed', error: withDetail(message, task.task_status_msg, context.key) }
    }
    if (task.task_status !== 'succeed') return { state: 'running' }
    const videos = records(fields(task.task_result).videos).flatMap((video) => {
      const url = text(video.url)
      return url ? [{ url }] : []
    })
    return videos.length > 0
      ? { state: 'done', clips: videos }
      : { state: 'failed', error: MODEL_COPY.noVideoUrl(PROVIDER), isCharged: true }
  },
})
