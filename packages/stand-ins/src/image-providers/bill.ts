import { type Fields, fields } from '@pelmoria/contract'
import type { ProviderRequest } from './provider-requests'

/** Prices in US dollars, by a part of the endpoint or the model's name. */
const PRICES: Record<string, (order: Fields) => number> = {
  'elevenlabs/music': ({ music_length_ms }) => Math.ceil(Number(music_length_ms) / 60_000) * 0.6,
  'elevenlabs/sound-effects': ({ duration_seconds }) => Number(duration_seconds) * 0.002,
  'lyria-3.5': () => 0.08,
  'wan/v2.2': ({ num_frames }) => (Number(num_frames) / 16) * 0.08,
  'kling-v3': ({ duration }) => Number(duration) * 0.168,
  'gpt-image-1-mini': ({ n }) => Number(n) * 0.005,
  'nano-banana-2.1': () => 0.0336,
}

/** What the providers charge for the orders that they have accepted. */
export class Bill {
  private readonly orders: { id: unknown; usd: number }[] = []

  /** `NaN` if an ordered model has no price here. */
  get usd(): number {
    return Number(this.orders.reduce((sum, { usd }) => sum + usd, 0).toFixed(6))
  }

  add({ url, body }: ProviderRequest, answer: Fields): void {
    const ordered = `${url.pathname} ${body.model} ${body.model_name}`
    const price = Object.keys(PRICES).find((name) => ordered.includes(name))
    const id = answer.request_id ?? answer.id ?? fields(answer.data).task_id
    this.orders.push({ id, usd: price ? (PRICES[price]?.(body) ?? 0) : Number.NaN })
  }

  /** A cancelled job costs nothing. */
  cancel({ url }: ProviderRequest): void {
    const at = this.orders.findIndex(({ id }) => typeof id === 'string' && url.pathname.includes(id))
    if (at >= 0) this.orders.splice(at, 1)
  }
}
