const PATH_MAX = 400
const SEGMENTS_MAX = 12
const SEGMENT = /^[\p{L}\p{N}_\-. ()]{1,120}$/u

/** Whether a relative path may name a subtitle file. Hidden files and folders are not allowed. */
export const isSrtPath = (raw: unknown): raw is string => {
  if (typeof raw !== 'string' || raw.length > PATH_MAX || !/\.srt$/i.test(raw)) return false
  const segments = raw.split('/')
  return (
    segments.length <= SEGMENTS_MAX &&
    segments.every((segment) => SEGMENT.test(segment) && !/^[. ]|[. ]$/.test(segment))
  )
}
