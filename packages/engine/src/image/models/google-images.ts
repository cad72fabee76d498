import type { ParamSpec } from '@pelmoria/contract'
import { failureText } from '../../core'
import { isAnswerLost } from '../flow/answer-lost'
import type { MediaBytes } from '../flow/media-bytes'
import type { CallContext, ModelAdapter, ModelRequest } from '../flow/model-adapter'
import { PaidFailure } from '../flow/paid-failure'
import { roundUsd } from '../flow/usd'
import { GOOGLE, interact } from './google-interactions'
import { imagesIn } from './media-in-answers'
import { Base64Text } from './media-json'
import { MODEL_COPY } from './texts'

const ASPECTS = ['1:1', '2:3', '3:2', '3:4', '4:3', '4:5', '5:4', '9:16', '16:9', '21:9']
/** The price of each input picture. It is charged once for every requested picture. */
const INPUT_IMAGE_USD = 0.002

type Prices = { '1K': number; '2K'?: number; '4K'?: number }

const gemini = (model: string, label: string, prices: Prices, note?: string): ModelAdapter => {
  const sizes = Object.keys(prices)
  const params: Record<string, ParamSpec> = {
    aspect_ratio: { type: 'enum', values: ASPECTS, default: '1:1' },
    ...(sizes.length > 1 && { image_size: { type: 'enum', values: sizes, default: '1K' } }),
    n: { type: 'int', min: 1, max: 4, default: 1 },
  }
  const estimate = ({ params, images }: ModelRequest) => {
    const each = prices[params.image_size as keyof Prices] ?? prices['1K']
    return roundUsd(Number(params.n) * (each + images.length * INPUT_IMAGE_USD))
  }
  return {
    id: `google/${model}`,
    provider: 'google',
    label,
    ...(note && { note }),
    edits: true,
    maxInputImages: 14,
    params,
    estimate,
    async call(request, context) {
      const images: MediaBytes[] = []
      const priceOf = (n: number) => estimate({ ...request, params: { ...request.params, n } })
      while (images.length < Number(request.params.n)) {
        try {
          images.push(await makeOne(model, request, context))
        } catch (error) {
          const costUsd = priceOf(images.length)
          const lostUsd = isAnswerLost(error) ? priceOf(1) : 0
          if (images.length > 0 && !context.signal.aborted) return { images, costUsd, lostUsd } // these are paid for
          throw costUsd + lostUsd > 0 ? new PaidFailure(failureText(error), costUsd, lostUsd) : error
        }
      }
      return { images, costUsd: priceOf(images.length) }
    },
  }
}

const makeOne = async (
  model: string,
  { prompt, images, params }: ModelRequest,
  context: CallContext,
): Promise<MediaBytes> => {
  const sent = images.map(({ mediaType, data }) => ({
    type: 'image',
    mime_type: mediaType,
    data: new Base64Text(data),
  }))
  const body = {
    model,
    input: [{ type: 'text', text: prompt }, ...sent],
    response_format: {
      type: 'image',
      aspect_ratio: String(params.aspect_ratio),
      ...(params.image_size && { image_size: String(params.image_size) }),
    },
  }
  const answer = await interact(body, context)
  const picture = imagesIn(answer).at(-1)
  if (picture) return picture
  throw new Error(MODEL_COPY.noImage(GOOGLE) + MODEL_COPY.perhapsFiltered)
}

export const GOOGLE_MODELS: readonly ModelAdapter[] = [
  gemini(
    'gemini-nano-banana-2.1',
    'Nano Banana 2.1',
    { '1K': 0.0336, '2K': 0.0504, '4K': 0.113 },
    'Google 추천 기본 모델',
  ),
  gemini('gemini-3.1-flash-image', 'Nano Banana 2', { '1K': 0.067, '2K': 0.101, '4K': 0.151 }),
  gemini(
    'gemini-3-pro-image',
    'Nano Banana Pro',
    { '1K': 0.134, '2K': 0.134, '4K': 0.24 },
    '글자·디테일이 중요할 때',
  ),
  gemini('gemini-2.5-flash-image', 'Nano Banana (구형)', { '1K': 0.039 }, '2027-03-15에 종료 예정'),
]
