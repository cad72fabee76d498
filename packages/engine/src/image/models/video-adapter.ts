import type { ParamSpec } from '@pelmoria/contract'
import type { ModelAdapter, VideoModelApi } from '../flow/model-adapter'
import { roundUsd } from '../flow/usd'

interface VideoModel extends VideoModelApi {
  id: string
  provider: string
  label: string
  note?: string
  maxInputImages: number
  params: Record<string, ParamSpec>
}

export const videoAdapter = ({
  id,
  provider,
  label,
  note,
  maxInputImages,
  params,
  ...video
}: VideoModel): ModelAdapter => {
  const estimate: VideoModelApi['estimate'] = (...request) => roundUsd(video.estimate(...request))
  return {
    id,
    provider,
    label,
    ...(note && { note }),
    edits: maxInputImages > 0,
    maxInputImages,
    params,
    output: 'video',
    estimate: ({ params, images }) => estimate(params, images.length > 0 ? 'image' : 'text'),
    async call() {
      throw new Error(`${id} is a video model: use a text_to_video / image_to_video node`)
    },
    video: { ...video, estimate },
  }
}

/** Whether the value can be a job's id. It becomes part of a URL. */
export const isJobId = (id: unknown): id is string => typeof id === 'string' && /^[\w-]{1,120}$/.test(id)
