import {
  type DrawnClip,
  placeLayer,
  type Size,
  type TextClip,
  type Timeline,
  type VideoClip,
} from '@pelmoria/contract'
import { fromHdr, hasSdColors, SQUARE_PIXELS } from '../../image'
import type { UsableMedia } from '../media/resolve-media'
import { even, f6, keyExpr, rateOf, secs } from './expressions'
import type { TextLayer } from './render-text'

/** The filters that place a picture in the film. */
export interface PictureChain {
  /** The ffmpeg filters. Their timestamps count frames, not seconds. */
  steps: string[]
  /** The position: numbers, or quoted expressions of the time `t`. */
  x: string
  y: string
}

/** Every film uses the colour standard of HD video. */
const FILM_COLORS = 'out_color_matrix=bt709:out_range=tv'

/** Formats whose colours ffmpeg converts correctly. Pictures with a palette are converted to one of these first. */
const PLAIN_FORMATS = 'rgba|rgb24|yuvj420p|yuvj422p|yuvj444p|yuv420p|yuva420p'

/**
 * Weights the colours by their opacity while scaling. Otherwise a logo gets a dark rim, since the hidden pixels around
 * it are mostly black.
 */
const scaleSteps = (transparent: boolean | undefined, ...scale: string[]): string[] =>
  transparent
    ? ['format=yuva444p', 'premultiply=inplace=1', ...scale, 'unpremultiply=inplace=1', 'format=yuva420p']
    : scale

const pictureSteps = (size?: string, transparent?: boolean): string[] => [
  `format=${PLAIN_FORMATS}`,
  ...(size && !transparent ? [`scale=${size}:${FILM_COLORS}`] : [`scale=${FILM_COLORS}`]),
  ...(size && transparent ? scaleSteps(true, `scale=${size}`) : []),
  'setsar=1',
  'format=yuva420p',
]

/** Repeats a single picture for this many frames. It is decoded only once. */
const repeatPicture = (frames: number): string[] => [
  'loop=loop=-1:size=1',
  `trim=end_frame=${frames}`,
  'setpts=N',
]

const startAt = (frame: number): string => `setpts=PTS-STARTPTS+${frame}`

/** Converts an expression for the film's time to one for the time since frame `start`. */
const since =
  (start: number, fps: number) =>
  (time: string): string =>
    start === 0 ? time : `(${time}-(${secs(start, fps)}))`

const fadeFilters = (frames: number, { fadeIn, fadeOut }: DrawnClip): string[] => [
  ...(fadeIn > 0 ? [`fade=t=in:s=0:n=${fadeIn}:alpha=1`] : []),
  ...(fadeOut > 0 ? [`fade=t=out:s=${Math.max(0, frames - 1 - fadeOut)}:n=${fadeOut}:alpha=1`] : []),
]

/** The filter for an animated opacity. It is slow, so it is left out when all keys have the opacity 1, as most do. */
const keyedOpacity = ({ keys = [] }: VideoClip | TextClip, time: string, fps: number): string[] => {
  const opacity = keys.some((key) => (key.opacity ?? 1) !== 1) && keyExpr(keys, 'opacity', time, fps)
  return opacity ? [`geq=lum='lum(X\\,Y)':cb='cb(X\\,Y)':cr='cr(X\\,Y)':a='alpha(X\\,Y)*(${opacity})'`] : []
}

/**
 * Changes the opacity without a detour through RGB, since ffmpeg converts there and back by different rules. The colour
 * channels need `val` explicitly, or the filter limits them to 16 to 235.
 */
const fixedOpacity = (opacity: number): string => `lutyuv=y=val:u=val:v=val:a=val*${f6(opacity)}`

const scaleToWidth = (width: string): string => `scale=w='max(2\\,2*trunc(${width}/2))':h=-2:eval=frame`

/**
 * The filters for a track's still texts, which ffmpeg reads as one concat list. The list starts at the film's first
 * frame, so it needs no offset.
 */
export const stillTextsChain = ({ fps }: Timeline): PictureChain => ({
  steps: [...pictureSteps(), `fps=${rateOf(fps)}`, 'setpts=PTS-STARTPTS'],
  x: '0',
  y: '0',
})

export const textChain = (
  clip: TextClip,
  drawn: DrawnClip,
  { crop }: TextLayer,
  { width, height, fps }: Timeline,
): PictureChain => {
  const { start, end, pre, post } = drawn
  const frames = end - start + pre + post
  const still = [...pictureSteps(), ...repeatPicture(frames)]
  const faded = fadeFilters(frames, drawn)
  if (!crop) return { steps: [...still, ...faded, startAt(start - pre)], x: '0', y: '0' }
  const inClip = since(pre, fps)
  const inFilm = since(start, fps)
  const scale = keyExpr(clip.keys, 'scale', inClip('t'), fps) ?? (crop.scale === 1 ? undefined : '1')
  const x = keyExpr(clip.keys, 'x', inFilm('t'), fps) ?? f6(clip.x ?? 0.5)
  const y = keyExpr(clip.keys, 'y', inFilm('t'), fps) ?? f6(clip.y ?? 0.5)
  return {
    steps: [
      ...still,
      ...keyedOpacity(clip, inClip('T'), fps),
      ...faded,
      ...(scale ? [scaleToWidth(`${crop.width}*(${scale})/${f6(crop.scale)}`)] : []),
      startAt(start - pre),
    ],
    x: `'${width}*(${x})-overlay_w*${f6(crop.x / crop.width)}'`,
    y: `'${height}*(${y})-overlay_h*${f6(crop.y / crop.height)}'`,
  }
}

/** `first` is the frame of the input with which the clip starts. */
export const videoChain = (
  clip: VideoClip,
  drawn: DrawnClip,
  media: UsableMedia,
  { width, height, fps }: Timeline,
  first: number,
): PictureChain => {
  const { start, end, pre, post } = drawn
  const { transparent } = media
  const frames = end - start + pre + post
  const size = { width: media.width ?? width, height: media.height ?? height }
  const fitting = Math.min(1, (height * size.width) / (size.height * width))
  const box = placeLayer({ width, height }, size, { ...clip, scale: clip.scale ?? fitting })

  const inClip = since(pre, fps)
  const inFilm = since(start, fps)
  const scale = keyExpr(clip.keys, 'scale', inClip('t'), fps)
  const x = keyExpr(clip.keys, 'x', inFilm('t'), fps)
  const y = keyExpr(clip.keys, 'y', inFilm('t'), fps)

  const boxSize = `${even(box.width)}:${even(box.height)}`
  // Use a separate filter: combined with scaling, ffmpeg converts the colours wrongly.
  const colors = hasSdColors(media) ? ['scale=out_color_matrix=bt709'] : []
  const source =
    media.kind === 'image'
      ? [...pictureSteps(scale ? largestSize(clip, width) : boxSize, transparent), ...repeatPicture(frames)]
      : [
          ...framesFrom(first, frames, fps),
          ...scaleSteps(transparent, scale ? SQUARE_PIXELS : `scale=${boxSize}`),
          ...colors,
          ...(scale ? [] : ['setsar=1']),
          ...(media.hdr ? [...fromHdr(media.hdr), `scale=${FILM_COLORS}`] : []),
          'format=yuva420p',
        ]
  const { opacity = 1 } = clip
  const alpha = opacity < 1 ? [fixedOpacity(opacity)] : keyedOpacity(clip, inClip('T'), fps)
  const zoom = scaleToWidth(`${width}*(${scale})`)
  const keyed = scale
    ? [
        ...(transparent ? scaleSteps(true, zoom, centredIn(largestWidth(clip, width), size)) : [zoom]),
        'setsar=1',
      ]
    : []
  const moves = scale || x || y
  return {
    steps: [...source, ...alpha, ...fadeFilters(frames, drawn), ...keyed, startAt(start - pre)],
    x: moves ? `'${width}*(${x ?? f6(clip.x ?? 0.5)})-overlay_w/2'` : `${box.x}`,
    y: moves ? `'${height}*(${y ?? f6(clip.y ?? 0.5)})-overlay_h/2'` : `${box.y}`,
  }
}

/**
 * Scales a photo down to the largest size that its keyframes need. Photos are far larger than films, and scaling them
 * costs time in every frame.
 */
const largestSize = (clip: VideoClip, width: number): string =>
  `w='min(iw\\,${largestWidth(clip, width)})':h=-2`

const largestWidth = ({ keys = [] }: VideoClip, width: number): number =>
  even(width * Math.max(...keys.map(({ scale = 0 }) => scale)))

/** Puts frames of changing size into the middle of equal ones, as "unpremultiply" needs them. */
const centredIn = (width: number, source: Size): string => {
  const height = even((width * source.height) / source.width) + 2 // the frames' own height is rounded
  return `pad=${width}:${height}:(ow-iw)/2:(oh-ih)/2:color=black@0:eval=frame`
}

/**
 * The ffmpeg filters that select frames by number. They fill gaps in recordings that show one picture for seconds or
 * start late, and repeat the last frame when the sound is longer.
 */
const framesFrom = (first: number, count: number, fps: number): string[] => [
  `fps=${rateOf(fps)}:start_time=0`,
  'tpad=stop=-1:stop_mode=clone',
  `trim=start_frame=${first}:end_frame=${first + count}`,
  'setpts=PTS-STARTPTS',
]
