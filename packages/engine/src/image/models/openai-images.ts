import { setImmediate as nextTurn } from 'node:timers/promises'
import { type ParamSpec, records } from '@pelmoria/contract'
import type { CallContext, ModelAdapter, ModelParams, ModelRequest } from '../flow/model-adapter'
import { roundUsd } from '../flow/usd'
import { failure } from '../keys/failure'
import { answerOf, send } from './ask-provider'
import { pictureIn } from './media-in-answers'
import { paidWork } from './paid-work'
import { PROVIDER_URLS } from './provider-addresses'
import { MODEL_COPY } from './texts'

const PROVIDER = 'OpenAI'
const SIZES = ['1024x1024', '1536x1024', '1024x1536']

/** Output tokens of a GPT Image 2.5 picture with 1024 × 1024 pixels, by quality. */
const TOKENS_25: Record<string, number | undefined> & { high: number } = {
  low: 196,
  medium: 439,
  high: 1756,
  xhigh: 3122,
  max: 7024,
  auto: 1756,
}
const USD_PER_OUTPUT_TOKEN = 30 / 1e6
const INPUT_TOKENS_PER_IMAGE = 1500
const USD_PER_INPUT_TOKEN = 8 / 1e6

interface OpenaiModel {
  id: string
  label: string
  note?: string
  params: Record<string, ParamSpec>
  perImage(params: ModelParams): number
}

const adapter = ({ id, label, note, params, perImage }: OpenaiModel): ModelAdapter => {
  const estimate = ({ params, images }: ModelRequest) =>
    roundUsd(
      perImage(params) * Number(params.n) + images.length * INPUT_TOKENS_PER_IMAGE * USD_PER_INPUT_TOKEN,
    )
  return {
    id,
    provider: 'openai',
    label,
    ...(note && { note }),
    edits: true,
    masks: true,
    transparent: true,
    maxInputImages: 16,
    params,
    estimate,
    async call(request, context) {
      const model = id.replace('openai/', '')
      const answer =
        request.images.length > 0
          ? await edit(model, request, context)
          : await generate(model, request, context)
      if (!answer.ok) throw await failure(PROVIDER, answer, context.key)
      const costUsd = estimate(request)
      const images = await paidWork(costUsd, async () => {
        const { data } = await answerOf(PROVIDER, answer, context.key)
        const pictures = records(data).flatMap(({ b64_json }) => pictureIn(b64_json))
        if (pictures.length === 0) throw new Error(MODEL_COPY.noImage(PROVIDER))
        return pictures
      })
      return { images, costUsd }
    },
  }
}

const generate = (model: string, { prompt, params }: ModelRequest, context: CallContext) => {
  const { n, size, quality, background } = params
  return send(
    PROVIDER_URLS.openaiGenerations,
    {
      method: 'POST',
      headers: { Authorization: `Bearer ${context.key}` },
      body: { model, prompt, n, size, quality, background, output_format: 'png' },
    },
    context,
  )
}

/** The type cast is safe, because pictures are never in shared memory. */
const blobOf = (data: Uint8Array, type: string) => new Blob([data as Uint8Array<ArrayBuffer>], { type })

const edit = async (model: string, { prompt, images, mask, params }: ModelRequest, context: CallContext) => {
  const form = new FormData()
  form.append('model', model)
  form.append('prompt', prompt)
  for (const [index, { mediaType, data }] of images.entries()) {
    const file = blobOf(data, mediaType)
    form.append('image[]', file, `input-${index}.${mediaType.split('/')[1]}`)
    await nextTurn() // copying the pictures took a while, so let other work run
  }
  if (mask) form.append('mask', blobOf(mask.data, 'image/png'), 'mask.png')
  for (const name of ['n', 'size', 'quality', 'background']) form.append(name, String(params[name]))
  return context.fetch(PROVIDER_URLS.openaiEdits, {
    method: 'POST',
    headers: { Authorization: `Bearer ${context.key}` }, // `fetch` adds the content type of the form
    body: form,
    redirect: 'manual',
    signal: context.signal,
  })
}

const paramsWith = (...qualities: string[]): Record<string, ParamSpec> => ({
  size: { type: 'enum', values: SIZES, default: '1024x1024' },
  quality: { type: 'enum', values: qualities, default: 'medium' },
  n: { type: 'int', min: 1, max: 4, default: 1 },
  background: { type: 'enum', values: ['auto', 'opaque', 'transparent'], default: 'auto' },
})

const tokenPriced = (id: string, label: string, note: string): ModelAdapter =>
  adapter({
    id,
    label,
    note,
    params: paramsWith('low', 'medium', 'high', 'xhigh', 'max', 'auto'),
    perImage: ({ size, quality }) => {
      const [width = 0, height = 0] = String(size).split('x').map(Number)
      const tokens = TOKENS_25[String(quality)] ?? TOKENS_25.high
      return ((tokens * width * height) / 1024 ** 2) * USD_PER_OUTPUT_TOKEN
    },
  })

/** Prices of a square picture and of any other. */
type PriceTable = Record<'low' | 'medium' | 'high', [square: number, other: number]>

const tablePriced = (id: string, label: string, table: PriceTable, note?: string): ModelAdapter =>
  adapter({
    id,
    label,
    note,
    params: paramsWith('low', 'medium', 'high', 'auto'),
    perImage: ({ size, quality }) => {
      const [square, other] = quality === 'low' || quality === 'medium' ? table[quality] : table.high
      return size === '1024x1024' ? square : other
    },
  })

export const OPENAI_MODELS: readonly ModelAdapter[] = [
  tokenPriced('openai/gpt-image-2.5-flare', 'GPT Image 2.5 Flare', '빠르고 품질 좋은 일반 생성'),
  tokenPriced('openai/gpt-image-2.5-sunburst', 'GPT Image 2.5 Sunburst', '편집 정밀도가 중요할 때'),
  tablePriced('openai/gpt-image-2', 'GPT Image 2', {
    low: [0.006, 0.005],
    medium: [0.053, 0.041],
    high: [0.211, 0.165],
  }),
  tablePriced(
    'openai/gpt-image-1-mini',
    'GPT Image 1 Mini',
    { low: [0.005, 0.006], medium: [0.011, 0.015], high: [0.036, 0.052] },
    '가장 싸요',
  ),
]
