// Command lines of the media nodes, without the common beginning and the output file.

/** H.264 in the variant that every player supports. */
const H264 = [
  '-c:v',
  'libx264',
  '-preset',
  'veryfast',
  '-crf',
  '18',
  '-pix_fmt',
  'yuv420p',
  '-movflags',
  '+faststart',
]

/** The pixel format yuv420p needs an even width and height, which not every screen recording has. */
const EVEN_SIDES = 'crop=floor(iw/2)*2:floor(ih/2)*2'
const REENCODED = ['-vf', EVEN_SIDES, ...H264]

/** Writes a number without an exponent, which ffmpeg could not read. */
export const withoutExponent = (value: number): string =>
  value.toLocaleString('en', { useGrouping: false, maximumFractionDigits: 20 })

const inputs = (files: readonly string[]): string[] => files.flatMap((file) => ['-i', file])

/** Delays a sound by `seconds`. */
const delay = (seconds = 0): string[] => {
  const ms = Math.round(seconds * 1000)
  return ms > 0 ? [`adelay=${ms}:all=1`] : []
}

/**
 * Without a length, the cut runs to the end. The first audio track is chosen by number: ffmpeg would prefer the one
 * with the most channels, which on phones is a spatial track that it cannot decode.
 */
export const trimArgs = (input: string, start: number, seconds?: number): string[] => [
  '-ss',
  withoutExponent(start),
  ...inputs([input]),
  ...(seconds === undefined ? [] : ['-t', withoutExponent(seconds)]),
  ...['-map', '0:V:0', '-map', '0:a:0?'],
  ...REENCODED,
  '-c:a',
  'aac',
]

/**
 * `trimArgs` for screen recordings that show one frame for a long time. Reading starts at that frame, which is then
 * repeated. The file is opened a second time for the sound, which starts at the exact time.
 */
export const heldTrimArgs = (input: string, start: number, seconds?: number): string[] => [
  '-noaccurate_seek',
  ...['-ss', withoutExponent(start), ...inputs([input])],
  ...['-ss', withoutExponent(start), ...inputs([input])],
  ...(seconds === undefined ? [] : ['-t', withoutExponent(seconds)]),
  ...['-map', '0:v:0', '-map', '1:a:0?', '-vf', `fps=30:start_time=0,${EVEN_SIDES}`],
  ...H264,
  ...['-c:a', 'aac'],
]

/** Writes every frame of the last second to the same file, so the last one remains. */
export const lastFrameArgs = (input: string): string[] => [
  '-sseof',
  '-1',
  ...inputs([input]),
  '-update',
  '1',
  '-frames:v',
  '1000',
]

/**
 * The last frame of a clip on which `lastFrameArgs` fails. Reads from the key frame before `seconds`, the time of the
 * last frame.
 */
export const lastFrameFromArgs = (input: string, seconds: number): string[] => [
  '-noaccurate_seek',
  '-ss',
  withoutExponent(seconds),
  ...inputs([input]),
  '-update',
  '1',
]

export const extractAudioArgs = (video: string): string[] => [
  ...inputs([video]),
  '-map',
  '0:a:0',
  '-vn',
  '-c:a',
  'aac',
  '-b:a',
  '192k',
]

/** With "-update", ffmpeg does not treat a percent sign in the output's path as a pattern. */
export const posterArgs = (input: string): string[] => [
  ...inputs([input]),
  '-vf',
  'thumbnail,scale=384:-2',
  '-frames:v',
  '1',
  '-update',
  '1',
]

interface AddedAudio {
  /** In seconds. */
  offset?: number
  volume?: number
  /** For video codecs that an MP4 file cannot hold. */
  reencode?: boolean
}

/** Replaces a clip's sound. A shorter sound is followed by silence, a longer one is cut. */
export const addAudioArgs = (
  video: string,
  audio: string,
  { offset, volume = 1, reencode }: AddedAudio = {},
): string[] => {
  const filters = [...delay(offset), ...(volume === 1 ? [] : [`volume=${withoutExponent(volume)}`]), 'apad']
  return [
    ...inputs([video, audio]),
    '-filter_complex',
    `[1:a:0]${filters.join(',')}[a]`,
    '-map',
    '0:v:0',
    '-map',
    '[a]',
    ...(reencode ? REENCODED : ['-c:v', 'copy', '-movflags', '+faststart']),
    '-c:a',
    'aac',
    '-shortest',
  ]
}

/** Fills the time before a late sound with silence. Otherwise everything after it would play too early. */
const STEREO = 'aresample=48000:async=1:first_pts=0,aformat=channel_layouts=stereo'

/** Stretches a video so that its pixels are square. In nearly all videos they already are. */
export const SQUARE_PIXELS = 'scale=iw*sar:ih'

const even = (size: number): number => size + (size % 2)

/**
 * Joins clips in one size, with black bars where a clip's shape differs. `colors` are filters that convert each clip's
 * colours.
 */
export const concatArgs = (
  clips: readonly string[],
  size: { width: number; height: number },
  audio: boolean,
  colors: readonly (readonly string[])[] = [],
): string[] => {
  const box = `${even(size.width)}:${even(size.height)}`
  const fit = `scale=${box}:force_original_aspect_ratio=decrease,pad=${box}:(ow-iw)/2:(oh-ih)/2`
  const chains = clips.flatMap((_, i) => [
    `[${i}:v:0]${[SQUARE_PIXELS, fit, 'setsar=1', 'fps=30', ...(colors[i] ?? []), 'format=yuv420p'].join()}[v${i}]`,
    ...(audio ? [`[${i}:a:0]${STEREO}[a${i}]`] : []),
  ])
  const labels = clips.map((_, i) => (audio ? `[v${i}][a${i}]` : `[v${i}]`)).join('')
  const join = `${labels}concat=n=${clips.length}:v=1:${audio ? 'a=1[v][a]' : 'a=0[v]'}`
  return [
    ...inputs(clips),
    '-filter_complex',
    [...chains, join].join(';'),
    '-map',
    '[v]',
    ...(audio ? ['-map', '[a]', '-c:a', 'aac'] : ['-an']),
    ...H264,
  ]
}

export interface SoundTrack {
  path: string
  volume: number
  /** In seconds. */
  offset: number
}

/** The result is as long as the longest track unless a length is given. */
export const mixAudioArgs = (tracks: readonly SoundTrack[], seconds?: number): string[] => {
  const chains = tracks.map(({ volume, offset }, i) =>
    [`[${i}:a:0]${STEREO}`, ...delay(offset), `volume=${withoutExponent(volume)}[a${i}]`].join(','),
  )
  const labels = tracks.map((_, i) => `[a${i}]`).join('')
  const mix = tracks.length > 1 ? `amix=inputs=${tracks.length}:duration=longest:normalize=0` : 'anull'
  return [
    ...inputs(tracks.map(({ path }) => path)),
    '-filter_complex',
    [...chains, `${labels}${mix}[m]`].join(';'),
    '-map',
    '[m]',
    ...(seconds === undefined ? [] : ['-t', withoutExponent(seconds)]),
    '-c:a',
    'aac',
    '-b:a',
    '192k',
  ]
}
