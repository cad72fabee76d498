import { clamp, type Fields, type ParamSpec } from '@pelmoria/contract'
import type { ModelAdapter, VideoMode, VideoModelApi, VideoRequest } from '../flow/model-adapter'
import { falJobs, submitToFal } from './fal-queue'
import { type Base64Text, dataUri } from './media-json'
import { PRICE_PAGES } from './provider-addresses'
import { MODEL_COPY } from './texts'
import { videoAdapter } from './video-adapter'

const WAN_FPS = 16
const WAN_USD_PER_SECOND: Record<string, number | undefined> = { '480p': 0.04, '580p': 0.06, '720p': 0.08 }

interface Wan {
  id: string
  label: string
  note: string
  /** Endpoints for requests without and with a picture. */
  text: string
  image: string
}

const wan = ({ id, label, note, text, image }: Wan): ModelAdapter =>
  videoAdapter({
    id,
    provider: 'fal',
    label,
    note,
    maxInputImages: 1,
    params: {
      resolution: { type: 'enum', values: ['480p', '580p', '720p'], default: '720p' },
      aspect_ratio: { type: 'enum', values: ['16:9', '9:16', '1:1'], default: '16:9' },
      num_frames: { type: 'int', min: 17, max: 161, default: 81 },
    },
    modes: ['text', 'image'],
    priceSource: PRICE_PAGES.fal(text),
    estimate: ({ resolution, num_frames }) =>
      ((WAN_USD_PER_SECOND[String(resolution)] ?? 0.08) * Number(num_frames)) / WAN_FPS,
    submit({ prompt, images: [first], params }, context) {
      const body = {
        prompt,
        resolution: String(params.resolution),
        aspect_ratio: String(params.aspect_ratio),
        num_frames: Number(params.num_frames),
        frames_per_second: WAN_FPS,
        ...(first && { image_url: dataUri(first) }),
      }
      return submitToFal(first ? image : text, body, context)
    },
    ...falJobs('video'),
  })

interface FalClip extends Pick<VideoModelApi, 'estimate'> {
  id: string
  label: string
  note: string
  endpoint: string
  mode: VideoMode
  maxInputImages: number
  params: Record<string, ParamSpec>
  body(request: VideoRequest, clip: Base64Text): Fields
}

/** A model that changes a clip or adds sound to it. */
const falClip = ({ endpoint, mode, body, ...model }: FalClip): ModelAdapter =>
  videoAdapter({
    ...model,
    provider: 'fal',
    modes: [mode],
    priceSource: PRICE_PAGES.fal(endpoint),
    async submit(request, context) {
      if (!request.video) throw new Error(MODEL_COPY.noClipToSend)
      return submitToFal(endpoint, body(request, dataUri(request.video)), context)
    },
    ...falJobs('video'),
  })

const EDIT_USD_PER_SECOND = 0.168
const EDIT_MIN_S = 3
const EDIT_MAX_S = 15
const FOLEY_USD_PER_SECOND = 0.001
const FOLEY_PROMPT = 'natural sound effects that match the video'

export const FAL_VIDEO_MODELS: readonly ModelAdapter[] = [
  wan({
    id: 'fal/wan-2.2',
    label: 'Wan 2.2 (fal)',
    note: '오픈 모델(Wan) · fal 경유 · 81프레임 = 약 5초',
    text: 'fal-ai/wan/v2.2-a14b/text-to-video',
    image: 'fal-ai/wan/v2.2-a14b/image-to-video',
  }),
  falClip({
    id: 'fal/kling-o3-edit',
    label: 'Kling O3 영상 고치기 (fal)',
    note: '영상 속 사람·물건 바꾸기, 배경·스타일 바꾸기 · 영상은 @Video1, 참고 이미지는 @Image1… · 입력 3–15초, 720px 이상 · 1초에 $0.168',
    endpoint: 'fal-ai/kling-video/o3/pro/video-to-video/edit',
    mode: 'edit',
    maxInputImages: 4,
    params: { keep_audio: { type: 'enum', values: ['yes', 'no'], default: 'yes' } },
    // Fragmented files state a length of 0, so the maximum is assumed for them, too.
    estimate: (_params, _mode, { inputSeconds } = {}) =>
      EDIT_USD_PER_SECOND * clamp(inputSeconds || EDIT_MAX_S, EDIT_MIN_S, EDIT_MAX_S),
    body: ({ prompt, images, params }, clip) => ({
      prompt,
      video_url: clip,
      ...(images.length > 0 && { image_urls: images.map(dataUri) }),
      keep_audio: params.keep_audio !== 'no',
    }),
  }),
  falClip({
    id: 'fal/mmaudio-v2',
    label: 'MMAudio V2 효과음 입히기 (fal)',
    note: '영상에 맞는 소리(발소리·바람·엔진…)를 만들어 영상에 입혀요 · seconds는 영상 길이에 맞춰요 · 1초에 $0.001',
    endpoint: 'fal-ai/mmaudio-v2',
    mode: 'foley',
    maxInputImages: 0,
    params: { seconds: { type: 'int', min: 1, max: 30, default: 8 } },
    estimate: ({ seconds }) => FOLEY_USD_PER_SECOND * Number(seconds),
    body: ({ prompt, params }, clip) => ({
      video_url: clip,
      prompt: prompt || FOLEY_PROMPT,
      duration: Number(params.seconds),
    }),
  }),
]
