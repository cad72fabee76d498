import { IMAGE_MAX_SIDE, type ImageInput } from '@pelmoria/contract'
import { draw, encode } from './canvas'

const FRAME_MAX_SIDE = Math.min(IMAGE_MAX_SIDE, 1280)
const FRAMES = 6
const JPEG_QUALITY = 0.8
/** Videos shorter than this get a single frame. */
const SHORT_S = 2
/** Beyond the end of any video, so that seeking there stops at the end. */
const BEYOND_END_S = 1_000_000_000
const MEDIA_WAIT_MS = 15_000
const PAINT_WAIT_MS = 250

interface VideoFrames {
  images: ImageInput[]
  /** The time of each frame in seconds. */
  times: number[]
  /** Seconds; 0 when unknown. */
  duration: number
}

export const isVideo = (file: File) => file.type.startsWith('video/')

/** Extracts still images from a video, since agents cannot watch one. */
export const videoFrames = async (file: File, max = FRAMES): Promise<VideoFrames> => {
  const video = document.createElement('video')
  const address = URL.createObjectURL(file)
  video.muted = true
  video.playsInline = true
  video.preload = 'auto'
  try {
    await waitForEvent(video, 'loadeddata', () => {
      video.src = address
    })
    const duration = await durationOf(video)
    const times = frameTimes(duration, duration < SHORT_S ? 1 : Math.max(1, max))
    const images: ImageInput[] = []
    for (const time of times) {
      await seek(video, time)
      await waitUntilPainted(video)
      const canvas = draw(video, video.videoWidth, video.videoHeight, FRAME_MAX_SIDE)
      images.push(await encode(canvas, 'image/jpeg', JPEG_QUALITY))
    }
    return { images, times, duration }
  } finally {
    // The decoder is released only by another load.
    video.removeAttribute('src')
    video.load()
    URL.revokeObjectURL(address)
  }
}

/** The midpoints of `count` equal parts. */
export const frameTimes = (duration: number, count: number): number[] =>
  Number.isFinite(duration) && duration > 0 && count > 0
    ? Array.from({ length: count }, (_, index) => (duration * (index + 0.5)) / count)
    : [0]

/** A video that was recorded as a stream has no duration until it has been read to the end. */
const durationOf = async (video: HTMLVideoElement): Promise<number> => {
  if (!Number.isFinite(video.duration)) await seek(video, BEYOND_END_S).catch(() => {}) // the duration stays unknown
  return Number.isFinite(video.duration) ? video.duration : 0
}

const seek = (video: HTMLVideoElement, time: number): Promise<void> =>
  waitForEvent(video, 'seeked', () => {
    video.currentTime = time
  })

/** Starts an action and waits for the event that it causes. */
const waitForEvent = (video: HTMLVideoElement, event: string, begin: () => void): Promise<void> =>
  new Promise((resolve, reject) => {
    const ended = new AbortController()
    const end = (settle: () => void) => () => {
      clearTimeout(timer)
      ended.abort()
      settle()
    }
    const failed = end(() => reject(new Error('video')))
    const timer = setTimeout(failed, MEDIA_WAIT_MS)
    video.addEventListener(event, end(resolve), { signal: ended.signal })
    video.addEventListener('error', failed, { signal: ended.signal })
    begin()
  })

const waitUntilPainted = (video: HTMLVideoElement): Promise<void> =>
  new Promise((resolve) => {
    setTimeout(resolve, PAINT_WAIT_MS)
    if ('requestVideoFrameCallback' in video) video.requestVideoFrameCallback(() => resolve())
  })
