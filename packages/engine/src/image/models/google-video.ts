import type { VideoMode } from '../flow/model-adapter'
import { GOOGLE, googleJobs, handleOf, interact } from './google-interactions'
import { videosIn } from './media-in-answers'
import { Base64Text } from './media-json'
import { PRICE_PAGES } from './provider-addresses'
import { MODEL_COPY } from './texts'
import { videoAdapter } from './video-adapter'

const MODEL = 'gemini-omni-1.1-flash'
const TOKENS_PER_SECOND = 5792
const USD_PER_TOKEN = 17.5 / 1e6
/** Assumed length for the price estimate: the model itself decides how long a clip gets. */
const USUAL_SECONDS = 10

const taskOf = (mode: VideoMode): string => {
  if (mode === 'extend') return 'extend'
  return mode === 'image' ? 'image_to_video' : 'text_to_video'
}

export const GOOGLE_VIDEO = videoAdapter({
  id: `google/${MODEL}`,
  provider: 'google',
  label: 'Gemini Omni Flash (영상)',
  note: '소리까지 만들어요 · 길이는 모델이 정해요(예상은 10초로 잡음) · 이어 만들기(video_extend) 가능',
  maxInputImages: 2,
  params: {
    aspect_ratio: { type: 'enum', values: ['16:9', '9:16'], default: '16:9' },
    resolution: { type: 'enum', values: ['360p', '720p', '1080p', '4k'], default: '720p' },
  },
  modes: ['text', 'image', 'extend'],
  priceSource: PRICE_PAGES.google,
  estimate: () => TOKENS_PER_SECOND * USUAL_SECONDS * USD_PER_TOKEN,
  async submit({ mode, prompt, images, video, params }, context) {
    const media = [
      ...images.map((image) => ({ type: 'image', ...image })),
      ...(video ? [{ type: 'video', ...video }] : []),
    ]
    const answer = await interact(
      {
        model: MODEL,
        input: [
          { type: 'text', text: prompt || 'Continue this video naturally.' },
          ...media.map(({ type, mediaType, data }) => ({
            type,
            mime_type: mediaType,
            data: new Base64Text(data),
          })),
        ],
        response_format: {
          type: 'video',
          aspect_ratio: params.aspect_ratio,
          resolution: params.resolution,
        },
        generation_config: { video_config: { task: taskOf(mode) } },
        background: true,
      },
      context,
    )
    return handleOf(answer)
  },
  ...googleJobs({
    clipsIn: videosIn,
    failed: MODEL_COPY.videoFailed(GOOGLE),
    empty: MODEL_COPY.noVideo(GOOGLE),
  }),
})
