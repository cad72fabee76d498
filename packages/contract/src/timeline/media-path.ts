const PATH_MAX = 400
const SEGMENTS_MAX = 12
const SEGMENT = /^[\p{L}\p{N}_\-. ()]{1,120}$/u
const MEDIA_FILE = /\.(mp4|mov|webm|mp3|wav|m4a|ogg|png|jpe?g|webp)$/i
const STILL_FILE = /\.(png|jpe?g|webp)$/i
/** Generated media can be used where they are stored. All other hidden folders are forbidden. */
const RESULTS = /^\.pelmoria\/image\/(results|outputs)\//

/** Whether a relative path is allowed for a timeline's media file. */
export const isMediaPath = (raw: unknown): raw is string => {
  if (typeof raw !== 'string' || raw.length > PATH_MAX || !MEDIA_FILE.test(raw)) return false
  const segments = raw.split('/')
  return (
    segments.length <= SEGMENTS_MAX &&
    segments.every(
      (segment, i) =>
        SEGMENT.test(segment) &&
        !/^ |[. ]$/.test(segment) &&
        (!segment.startsWith('.') || (i === 0 && RESULTS.test(raw))),
    )
  )
}

export const isStillFile = (path: string): boolean => STILL_FILE.test(path)
