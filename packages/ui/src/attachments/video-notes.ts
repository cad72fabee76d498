import { type ImageInput, twoDigits } from '@pelmoria/contract'

export interface Video {
  name: string
  /** Seconds; 0 when unknown. */
  duration: number
  /** The `key` of the upload of the whole video, if there is one. */
  upload?: number
}

/** The video and the moment that an extracted frame comes from. */
export interface Frame {
  video: Video
  /** Seconds from the start of the video. */
  at: number
}

export const clockText = (seconds: number): string => {
  const whole = Math.max(0, Math.round(seconds))
  const [hours, minutes] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60]
  const end = twoDigits(whole % 60)
  return hours > 0 ? `${hours}:${twoDigits(minutes)}:${end}` : `${minutes}:${end}`
}

/** Tells the agent which images of the message are frames of a video, and of which moments. */
const videoNote = (
  name: string,
  duration: number,
  times: readonly number[],
  firstImage: number,
  original = false,
): string => {
  const range = times.length > 1 ? `${firstImage}~${firstImage + times.length - 1}` : firstImage
  const moments = times.map(clockText).join(', ')
  const rest = original
    ? '원본 영상 파일도 첨부했어요(소리 포함) · 더 자세히 보려면 그 파일을 직접 열어 보세요.'
    : '소리는 함께 오지 않아요.'
  return `[영상] ${name || '카메라 영상'} (${clockText(duration)}) — 첨부 이미지 ${range}번은 이 영상의 ${moments} 장면이에요. ${rest}`
}

/** The notes for all videos that have frames among the images of a message. */
export const framesNote = (
  images: readonly ImageInput[],
  frameOf: (image: ImageInput) => Frame | undefined,
  sentWhole: (upload: number) => boolean,
): string => {
  const videos = new Map<Video, { first: number; times: number[] }>()
  for (const [index, image] of images.entries()) {
    const frame = frameOf(image)
    if (!frame) continue
    const shown = videos.get(frame.video) ?? { first: index + 1, times: [] }
    shown.times.push(frame.at)
    videos.set(frame.video, shown)
  }
  return [...videos]
    .map(([{ name, duration, upload }, { first, times }]) =>
      videoNote(name, duration, times, first, upload !== undefined && sentWhole(upload)),
    )
    .join('\n')
}
